import { useCallback, useEffect, useRef, useState } from 'react';
import { askForApproval, EditorClient, pollApproval } from './EditorClient';

export type Pairing =
  | { status: 'new' | 'refused' | 'unreachable' | 'ended' }
  | { status: 'pending'; code: string; pairingId: string; clientNonce: string }
  | { status: 'connected'; client: EditorClient };

const POLL_MS = 1_000;
/** A television that has closed the way answers nothing at all. */
const MOST_FAILURES = 5;
/** So that the page can load anew without another approval. */
const STORED = 'velmora.editor.pairing';

type Request = Pick<Extract<Pairing, { status: 'pending' }>, 'code' | 'pairingId' | 'clientNonce'>;

function readStored(): Pairing {
  try {
    const stored: Request | null = JSON.parse(sessionStorage.getItem(STORED) ?? 'null');
    return stored ? { status: 'pending', ...stored } : { status: 'new' };
  } catch {
    return { status: 'new' };
  }
}

function store(request: Request | null): void {
  try {
    sessionStorage.setItem(STORED, JSON.stringify(request));
  } catch {
    // A browser that keeps nothing has to ask again when the page loads anew.
  }
}

const newNonce = () =>
  Array.from(crypto.getRandomValues(new Uint8Array(32)), (byte) => byte.toString(16).padStart(2, '0')).join(
    '',
  );

/** From the first look at the page to the television's library, and to the end of the session. */
export function usePairing() {
  const [pairing, setPairing] = useState(readStored);

  const end = useCallback((status: 'ended' | 'refused' = 'ended') => {
    store(null);
    setPairing({ status });
  }, []);

  /** The television would take the second of two quick presses for another browser. */
  const isAsking = useRef(false);
  async function ask(): Promise<void> {
    if (isAsking.current) return;
    isAsking.current = true;
    const clientNonce = newNonce();
    try {
      const reply = await askForApproval(clientNonce);
      if (reply.status === 'pending' && reply.pairingId && reply.code) {
        const request: Request = { code: reply.code, pairingId: reply.pairingId, clientNonce };
        store(request);
        setPairing({ status: 'pending', ...request });
      } else setPairing({ status: 'refused' });
    } catch {
      setPairing({ status: 'unreachable' });
    }
    isAsking.current = false;
  }

  useEffect(() => {
    if (pairing.status !== 'pending') return;
    const { pairingId, clientNonce } = pairing;
    let isOver = false;
    let timer: ReturnType<typeof setTimeout>;
    let failures = 0;
    const poll = async () => {
      const reply = await pollApproval(pairingId, clientNonce).catch(() => null);
      if (isOver) return;
      // Without a network of its own, the browser cannot know.
      failures = reply ? 0 : failures + Number(navigator.onLine);
      if (reply?.status === 'approved') {
        setPairing({ status: 'connected', client: new EditorClient(reply.token) });
      } else if (reply && reply.status !== 'pending') end('refused');
      else if (failures >= MOST_FAILURES) end();
      else timer = setTimeout(poll, POLL_MS);
    };
    void poll();
    return () => {
      isOver = true;
      clearTimeout(timer);
    };
  }, [pairing, end]);

  return { pairing, ask, end };
}
