import { useCallback, useEffect, useState } from 'react';
import { askForApproval, EditorClient, pollApproval } from './EditorClient';

export type Pairing =
  | { status: 'new' | 'ended' | 'unreachable' | 'busy' }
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

const newNonce = () =>
  Array.from(crypto.getRandomValues(new Uint8Array(32)), (byte) => byte.toString(16).padStart(2, '0')).join(
    '',
  );

/** From the first look at the page to the television's library, and to the end of the session. */
export function usePairing() {
  const [pairing, setPairing] = useState(readStored);

  const end = useCallback(() => {
    sessionStorage.removeItem(STORED);
    setPairing({ status: 'ended' });
  }, []);

  async function ask(): Promise<void> {
    const clientNonce = newNonce();
    try {
      const reply = await askForApproval(clientNonce);
      if (reply.status === 'pending' && reply.pairingId && reply.code) {
        const request: Request = { code: reply.code, pairingId: reply.pairingId, clientNonce };
        sessionStorage.setItem(STORED, JSON.stringify(request));
        setPairing({ status: 'pending', ...request });
      } else setPairing({ status: reply.status === 'busy' ? 'busy' : 'ended' });
    } catch {
      setPairing({ status: 'unreachable' });
    }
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
      failures = reply ? 0 : failures + 1;
      if (reply?.status === 'approved') {
        setPairing({ status: 'connected', client: new EditorClient(reply.token) });
      } else if (reply ? reply.status !== 'pending' : failures >= MOST_FAILURES) end();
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
