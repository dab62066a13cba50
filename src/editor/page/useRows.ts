import { useEffect, useEffectEvent, useRef, useState } from 'react';
import type { LibraryEditorScope } from '../../library/editor/libraryEditorTypes';
import { type EditorClient, EditorRequestError, type EditorRows } from './EditorClient';

const PAGE_SIZE = 100;
/** The person at the television may change things too. */
const LOOK_AGAIN_MS = 3_000;
/** A television that has closed the way answers nothing at all. */
const MOST_FAILURES = 3;

type Notice =
  'conflict' | 'connectionLost' | 'favoriteFailed' | 'firstPositionFailed' | 'moveFailed' | 'requestFailed';

const isEnd = (error: unknown) => error instanceof EditorRequestError && error.kind === 'ended';

function noticeOf(error: unknown, otherwise: Notice): Notice {
  if (!(error instanceof EditorRequestError)) return otherwise;
  if (error.kind === 'conflict') return 'conflict';
  return error.kind === 'unreachable' ? 'connectionLost' : otherwise;
}

/** One list of the library, a page at a time, as the television has it now. */
export function useRows(client: EditorClient, scope: LibraryEditorScope, onEnd: () => void) {
  const [offset, setOffset] = useState(0);
  const [page, setPage] = useState<EditorRows | null>(null);
  const [notice, setNotice] = useState<Notice | null>(null);

  /** Gives whether it went well. */
  async function attempt(otherwise: Notice, work: () => Promise<void>): Promise<boolean> {
    try {
      await work();
      setNotice(null);
      return true;
    } catch (error) {
      if (isEnd(error)) onEnd();
      else setNotice(noticeOf(error, otherwise));
      return false;
    }
  }

  async function read(from: number): Promise<void> {
    let start = from;
    let next = await client.readPage(scope, start, PAGE_SIZE);
    // The last rows of the page may be gone.
    while (next.rows.length === 0 && start > 0) {
      start = Math.max(0, start - PAGE_SIZE);
      next = await client.readPage(scope, start, PAGE_SIZE);
    }
    setOffset(start);
    setPage(next);
  }
  const show = (from: number) => attempt('requestFailed', () => read(from));

  /** Reads what has come of it in any case: nobody must go on with an order that is not there. */
  async function change(otherwise: Notice, work: (revision: number) => Promise<unknown>): Promise<void> {
    if (!page) return;
    const hasChanged = await attempt(otherwise, async () => void (await work(page.revision)));
    if (hasChanged) await show(offset);
  }

  const moveBefore = (targetKey: string, beforeKey: string | null) =>
    change('moveFailed', (revision) => client.moveBefore(scope, targetKey, beforeKey, revision));

  const failures = useRef(0);
  const lookAgain = useEffectEvent(async () => {
    try {
      const revision = await client.readRevision();
      failures.current = 0;
      // Whatever else is told has to be read first.
      const mayReload = notice === null || notice === 'connectionLost';
      if (mayReload && (notice || revision !== page?.revision)) await show(offset);
    } catch (error) {
      failures.current += 1;
      if (isEnd(error) || failures.current >= MOST_FAILURES) onEnd();
      else setNotice('connectionLost');
    }
  });
  const begin = useEffectEvent(() => void show(0));
  useEffect(() => {
    begin();
    const timer = setInterval(() => void lookAgain(), LOOK_AGAIN_MS);
    return () => clearInterval(timer);
  }, []);

  return {
    page,
    offset,
    notice,
    reload: () => show(offset),
    previous: () => show(Math.max(0, offset - PAGE_SIZE)),
    next: () => show(page?.nextOffset ?? offset),
    /** Before the row at that index of the page; the one after the last stands on the next page. */
    async move(targetKey: string, index: number): Promise<void> {
      if (!page) return;
      const before = page.rows[index]?.key;
      if (before !== undefined || page.nextOffset === null) return moveBefore(targetKey, before ?? null);
      const { nextOffset } = page;
      await change('moveFailed', async (revision) => {
        const after = await client.readPage(scope, nextOffset, 1);
        await client.moveBefore(scope, targetKey, after.rows[0]?.key ?? null, revision);
      });
    },
    async moveToStart(targetKey: string): Promise<void> {
      let first: string | undefined;
      const isKnown = await attempt('firstPositionFailed', async () => {
        first = (await client.readPage(scope, 0, 1)).rows[0]?.key;
      });
      if (isKnown && first !== undefined && first !== targetKey) await moveBefore(targetKey, first);
    },
    moveToEnd: (targetKey: string) => moveBefore(targetKey, null),
    setFavorite: (targetKey: string, isFavorite: boolean) =>
      change('favoriteFailed', (revision) => client.setFavorite(scope, targetKey, isFavorite, revision)),
  };
}
