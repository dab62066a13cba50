import { EDITOR_SECURITY_HEADERS } from '../../native/editorSecurityHeaders';
import type { EditorReply, EditorRequest } from '../../native/libraryEditorModule';
import { EditorServiceError } from './EditorServiceError';
import {
  type EditorWriteResult,
  editorRevision,
  moveEditorBefore,
  readEditorPage,
  readEditorProviders,
  type ServedLibrary,
  setEditorFavorite,
} from './editorService';
import {
  exactKeys,
  isRecord,
  parseEditorFavorite,
  parseEditorMove,
  parseEditorPageQuery,
  validInteger,
} from './editorValues';
import type { EditorLease, LanEditorSession } from './LanEditorSession';
import { LAN_EDITOR_LIMITS, utf8ByteLength } from './lanEditorLimits';

export const EDITOR_HTTP_ROUTES: Record<string, 'GET' | 'POST'> = {
  '/': 'GET',
  '/editor.js': 'GET',
  '/editor.css': 'GET',
  '/pair': 'POST',
  '/pair/status': 'POST',
  '/api/providers': 'GET',
  '/api/page': 'GET',
  '/api/revision': 'GET',
  '/api/move': 'POST',
  '/api/favorite': 'POST',
  '/api/stop': 'POST',
};

/** The server has these itself. */
const ASSETS = ['/', '/editor.js', '/editor.css'];
const LONGEST_PATH = 4_096;
const PAIRING_STATUS = { pending: 202, approved: 200, busy: 409, ended: 410, invalid: 400, denied: 403 };

/** `null` leaves the browser without an answer. */
type Answer = { status: number; payload: object } | null;

const error = (status: number, word: string): Answer => ({ status, payload: { error: word } });
const conflict = (revision: number): Answer => ({ status: 409, payload: { error: 'conflict', revision } });

/** One write at a time for each library. */
const inFlight = new Set<ServedLibrary>();

/** Decides on one request. Whatever is wrong with it is found before the library is touched. */
export async function handleEditorRequest(
  request: EditorRequest,
  session: LanEditorSession,
  editor: ServedLibrary | null,
): Promise<EditorReply | null> {
  const { serverId, requestId } = request;
  if (serverId !== session.serverId || !/^[\w-]{1,128}$/.test(requestId)) return null;
  const answer = await decide(request, session, editor);
  if (!answer) return null;
  let { status } = answer;
  let body = JSON.stringify(answer.payload);
  if (utf8ByteLength(body) > LAN_EDITOR_LIMITS.responseBytes) {
    status = 503;
    body = JSON.stringify({ error: 'unavailable' });
  }
  return { serverId, requestId, status, headers: { ...EDITOR_SECURITY_HEADERS }, body };
}

/** Header values by their names in lower case, or the refusal. */
function readHeaders(headers: unknown): Map<string, string> | Answer {
  if (!isRecord(headers)) return error(400, 'invalid');
  const values = new Map<string, string>();
  let size = 0;
  for (const [given, value] of Object.entries(headers)) {
    const name = given.toLowerCase();
    const isValid = /^[a-z0-9-]+$/.test(name) && typeof value === 'string' && !/[\r\n\0]/.test(value);
    if (!isValid || values.has(name)) return error(400, 'invalid');
    values.set(name, value);
    size += utf8ByteLength(given) + utf8ByteLength(value) + 4;
  }
  return size > LAN_EDITOR_LIMITS.headerBytes ? error(413, 'too_large') : values;
}

async function decide(
  request: EditorRequest,
  session: LanEditorSession,
  editor: ServedLibrary | null,
): Promise<Answer> {
  const { method, path } = request;
  const body: unknown = request.body;
  const isPath =
    typeof path === 'string' && path.length <= LONGEST_PATH && /^\/(?!\/)[^\0- \x7f#\\]*$/.test(path);
  if (!isPath) return error(400, 'invalid');
  const headers = readHeaders(request.headers);
  if (!(headers instanceof Map)) return headers;
  if (typeof body === 'string' && utf8ByteLength(body) > LAN_EDITOR_LIMITS.requestBytes) {
    return error(413, 'too_large');
  }
  const origin = headers.get('origin');
  if (headers.get('host') !== session.host || (origin !== undefined && origin !== session.origin)) {
    return error(403, 'denied');
  }
  if (method !== 'GET' && method !== 'POST') return error(405, 'method');
  // Browsers name the origin of every such request, so one without it comes from elsewhere.
  if (method === 'POST' && origin === undefined) return error(403, 'denied');
  if (body !== undefined && typeof body !== 'string') return error(400, 'invalid');
  if (method === 'GET' && body) return error(400, 'invalid');

  const [route = ''] = path.split('?');
  const query = path.slice(route.length);
  if (query && route !== '/api/page') return error(400, 'invalid');
  if (!Object.hasOwn(EDITOR_HTTP_ROUTES, route)) return error(404, 'not_found');
  if (method !== EDITOR_HTTP_ROUTES[route]) return error(405, 'method');
  if (ASSETS.includes(route)) return error(503, 'asset_unavailable');

  let json: unknown;
  if (method === 'POST') {
    if (headers.get('content-type') !== 'application/json') return error(400, 'invalid');
    try {
      json = JSON.parse(body ?? '');
    } catch {
      return error(400, 'invalid');
    }
  }
  if (route === '/pair' || route === '/pair/status') return pair(route, json, session);

  const [, token = ''] = /^Bearer ([a-f0-9]{64})$/.exec(headers.get('authorization') ?? '') ?? [];
  const access = session.authorize(token, route !== '/api/revision');
  if (access.status === 'ended') return error(410, 'ended');
  if (access.status === 'denied') return error(403, 'denied');
  if (editor) session.observeOwner(editor);
  if (!session.isCurrent(access.lease)) return null;
  if (route === '/api/stop') {
    if (!isRecord(json) || !exactKeys(json, [])) return error(400, 'invalid');
    session.stop();
    return null;
  }
  if (!editor) return error(503, 'unavailable');
  return serve(route, { json, query }, session, access.lease, editor);
}

function pair(route: '/pair' | '/pair/status', json: unknown, session: LanEditorSession): Answer {
  const names = route === '/pair' ? ['clientNonce'] : ['pairingId', 'clientNonce'];
  if (!isRecord(json) || !exactKeys(json, names)) return error(400, 'invalid');
  const { pairingId, clientNonce } = json;
  if (typeof clientNonce !== 'string') return error(400, 'invalid');
  if (route === '/pair/status') {
    if (typeof pairingId !== 'string') return error(400, 'invalid');
    const payload = session.pollPairing(pairingId, clientNonce);
    return { status: PAIRING_STATUS[payload.status], payload };
  }
  try {
    const payload = session.beginPairing(clientNonce);
    return { status: PAIRING_STATUS[payload.status], payload };
  } catch {
    return error(503, 'unavailable');
  }
}

async function serve(
  route: string,
  { json, query }: { json: unknown; query: string },
  session: LanEditorSession,
  lease: EditorLease,
  editor: ServedLibrary,
): Promise<Answer> {
  const write = async <T extends { expectedRevision: number }>(
    change: T,
    apply: (editor: ServedLibrary, change: T) => Promise<EditorWriteResult>,
  ): Promise<Answer> => {
    const revision = editorRevision(editor);
    if (change.expectedRevision !== revision || inFlight.has(editor)) return conflict(revision);
    inFlight.add(editor);
    try {
      return answerAt(await apply(editor, change));
    } finally {
      inFlight.delete(editor);
    }
  };

  /** What was read while the library changed fits neither the old one nor the new. */
  const answerAt = (result: { revision: number }, before = result.revision): Answer => {
    const revision = editorRevision(editor);
    const isCurrent = result.revision === revision && before === revision;
    return isCurrent ? { status: 200, payload: result } : conflict(revision);
  };

  async function answerRoute(): Promise<Answer> {
    const before = editorRevision(editor);
    switch (route) {
      case '/api/providers':
        return answerAt(await readEditorProviders(editor), before);
      case '/api/page':
        return answerAt(
          await readEditorPage(editor, parseEditorPageQuery(new URLSearchParams(query))),
          before,
        );
      case '/api/move':
        return write(parseEditorMove(json), moveEditorBefore);
      case '/api/favorite':
        return write(parseEditorFavorite(json), setEditorFavorite);
      default:
        return answerAt({ revision: before });
    }
  }

  try {
    const answer = await answerRoute();
    return session.isCurrent(lease) ? answer : null;
  } catch (failure) {
    if (!session.isCurrent(lease)) return null;
    if (!(failure instanceof EditorServiceError)) return error(503, 'unavailable');
    const { revision } = editor;
    return failure.code === 'conflict' && validInteger(revision)
      ? conflict(revision)
      : error(failure.status, failure.code);
  }
}
