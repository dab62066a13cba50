import type { NativeModules } from '../nativeModules';
import type { Off } from '../off';
import type { ScriptThreads } from '../scriptThreads';
import { CallClient, type RemoteObject } from './CallClient';
import { createSqlEngine, type SqlConnections } from './createSqlEngine';
import { createDeviceFacts } from './deviceRecord';
import { joinMessages, sendInMessages } from './frames';
import { type Greeting, HOST, TAKEN_OVER } from './greeting';
import { withLongBodies } from './withLongBodies';

/** Why a page has lost its host. */
export type HostLoss = 'takenOver' | 'gone';

interface HostScripts extends ScriptThreads {
  subscribe(run: () => void): Off;
}

export interface HostConnection {
  modules: Partial<NativeModules>;
  /** Settles when a database turns out to be damaged. The page must load anew: an empty one waits for it then. */
  damaged: Promise<void>;
  /** Settles when the page has lost its host. From then on every call rejects with a "HostLostError". */
  lost: Promise<HostLoss>;
}

/** Takes the page's one socket and gives the host's modules; null when no host answers. */
export async function connectToHost(socket: WebSocket): Promise<HostConnection | null> {
  socket.binaryType = 'arraybuffer';
  const client = new CallClient((frame) => sendInMessages(frame, (message) => socket.send(message)));
  const receive = joinMessages((frame) => client.receive(frame));
  socket.onmessage = ({ data }) => receive(typeof data === 'string' ? data : new Uint8Array(data));
  const lost = new Promise<HostLoss>((resolve) => {
    socket.onclose = ({ code }) => {
      client.end(Object.assign(new Error('The host cannot be reached'), { name: 'HostLostError' }));
      resolve(code === TAKEN_OVER ? 'takenOver' : 'gone');
    };
  });
  await new Promise((resolve) => {
    socket.onopen = resolve;
    lost.then(resolve);
  });
  const greeting = (await client.call(HOST, 'begin', []).catch(() => null)) as Greeting | null;
  if (!greeting) return null;

  const { device, modules } = greeting;
  const { innerWidth, innerHeight } = globalThis;
  const { httpClient, sqlConnections, scripts, ...others } = modules;
  let onDamage = () => {};
  const damaged = new Promise<void>((resolve) => {
    onDamage = resolve;
  });
  const scriptThreads = scripts && client.object<HostScripts>(scripts);
  scriptThreads?.subscribe(onDamage);
  const objects = Object.entries(others).map(([name, module]) => [name, module && client.object(module)]);
  return {
    modules: {
      ...Object.fromEntries(objects),
      deviceFacts: createDeviceFacts({
        ...device,
        raw: { ...device.raw, width: innerWidth, height: innerHeight },
      }),
      httpClient: withLongBodies(client.object(httpClient as RemoteObject)),
      scriptThreads,
      sqlEngine: createSqlEngine(client.object<SqlConnections>(sqlConnections as RemoteObject), onDamage),
    },
    damaged,
    lost,
  };
}
