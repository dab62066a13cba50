import http, { type IncomingMessage } from 'node:http';
import https from 'node:https';
import { isRadioAnswer, radioAgent } from './radioAgent';
import { hasHeader, type RequestStep } from './requestStep';

const KEPT = { keepAlive: true, timeout: 30_000 };

/** Keep connections for the next request. Destroying them closes all. */
export const createAgents = () => ({ http: new http.Agent(KEPT), https: new https.Agent(KEPT) });

const CONNECTION = {
  // Many of these servers send headers that break the rules.
  insecureHTTPParser: true,
  maxHeaderSize: 256 * 1024,
  // The default of 250 ms gives up on the address that works when a server is far away.
  autoSelectFamilyAttemptTimeout: 2_000,
};

const LOST_CONNECTION = new Set(['ECONNRESET', 'EPIPE']);

// Between the end of a reply and the return of its connection to the agent nobody listens to the connection: an
// abort in that moment would end the process.
const ignoreFailure = () => {};

/** Sends one request and gives its reply once the headers are there; the body is still to come. */
export type SendRequest = (step: RequestStep, signal: AbortSignal) => Promise<IncomingMessage>;

export function createSender(agents = createAgents()): SendRequest {
  return async function send(step, signal) {
    const secure = step.url.protocol === 'https:';
    const repeatable = step.method === 'GET' || step.method === 'HEAD';
    const body = step.body === undefined ? undefined : Buffer.from(step.body);
    const headers = { ...step.headers };
    // Only a body that is sent as it is has the length that the server announces.
    const plain = step.method === 'HEAD' || hasHeader(headers, 'range');
    if (!hasHeader(headers, 'accept-encoding'))
      headers['Accept-Encoding'] = plain ? 'identity' : 'gzip, deflate, br';
    if (body && !hasHeader(headers, 'content-length')) headers['Content-Length'] = String(body.length);

    const attempt = (agent: http.Agent | false) =>
      new Promise<IncomingMessage>((resolve, reject) => {
        const request = (secure ? https : http).request({
          ...CONNECTION,
          agent,
          method: step.method,
          hostname: step.url.hostname.replace(/^\[|\]$/g, ''),
          port: step.url.port,
          path: step.url.pathname + step.url.search,
          headers,
          signal,
        });
        request.on('socket', (socket) => {
          if (!socket.listeners('error').includes(ignoreFailure)) socket.on('error', ignoreFailure);
        });
        request.on('response', resolve);
        request.on('error', (error: NodeJS.ErrnoException & { rawPacket?: Buffer }) => {
          // The server closed the kept connection before it saw this request.
          const stale = request.reusedSocket && LOST_CONNECTION.has(error.code ?? '') && !signal.aborted;
          if (stale) attempt(false).then(resolve, reject);
          else if (isRadioAnswer(error) && !secure) attempt(radioAgent).then(resolve, reject);
          else reject(error);
        });
        request.end(body);
      });

    return attempt(repeatable && agents[secure ? 'https' : 'http']);
  };
}
