import { useEffect, useEffectEvent, useRef, useState } from 'react';
import type { LibraryEditorScope } from '../../library/editor/libraryEditorTypes';
import { type EditorClient, EditorRequestError, type EditorRows, isEnd } from './EditorClient';

const PAGE_SIZE = 100;
/** The person at the television may change things too. */
const LOOK_AGAIN_MS = 3_000;
/** A television that has closed the way answers nothing at all. */
const MOST_FAILURES = 6;

type Notice =
  'conflict' | 'connectionLost' | 'favoriteFailed' | 'firstPositionFailed' | 'moveFailed' | 'requestFailed';

function noticeOf(error: unknown, otherwise: Notice): Notice {
  if (!(error instanceof EditorRequestError)) return otherwise;
  if (error.kind === 'conflict') return 'conflict';
  return error.kind === 'unreachable' ? 'connectionLost' : otherwise;
}

/** The rows from there on; when they are gone, those before them. */
async function readPage(
  client: EditorClient,
  scope: LibraryEditorScope,
  offset: number,
): Promise<{ offset: number; page: EditorRows }> {
  const page = await client.readPage(scope, offset, PAGE_SIZE);
  return page.rows.length > 0 || offset === 0
    ? { offset, page }
    : readPage(client, scope, Math.max(0, offset - PAGE_SIZE));
}

/** One list of the library, a page at a time, as the television has it now. */
export function useRows(
  client: EditorClient,
  scope: LibraryEditorScope,
  onEnd: () => void,
  firstOffset: number,
) {
  const [offset, setOffset] = useState(firstOffset);
  const [page, setPage] = useState<EditorRows | null>(null);
  const [notice, setNotice] = useState<Notice | null>(null);
  /** The page asked for last, which may still be on its way. */
  const wanted = useRef({ offset: firstOffset });
  /** What the television is known to have, also before its rows are here. */
  const revision = useRef(0);
  const changes = useRef<Promise<void>>(Promise.resolve());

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
    const request = { offset: from };
    wanted.current = request;
    const isReplaced = () => wanted.current !== request;
    const found = await readPage(client, scope, from).catch((error) => {
      // The newer one has its own outcome.
      if (!isReplaced()) throw error;
    });
    if (!found || isReplaced()) return;
    request.offset = found.offset;
    revision.current = found.page.revision;
    setOffset(found.offset);
    setPage(found.page);
  }
  const show = (from: number) => attempt('requestFailed', () => read(from));

  /** One after the other: the television would take the second of two quick presses for a conflict with the first. */
  function inTurn(work: () => Promise<void>): Promise<void> {
    changes.current = changes.current.then(work);
    return changes.current;
  }

  async function change(
    otherwise: Notice,
    work: (revision: number) => Promise<{ revision: number }>,
  ): Promise<void> {
    const hasChanged = await attempt(otherwise, async () => {
      revision.current = (await work(revision.current)).revision;
    });
    if (hasChanged) await show(wanted.current.offset);
  }

  const moveBefore = (targetKey: string, beforeKey: string | null) =>
    change('moveFailed', (expected) => client.moveBefore(scope, targetKey, beforeKey, expected));

  const failures = useRef(0);
  const lookAgain = useEffectEvent(async () => {
    try {
      const current = await client.readRevision();
      failures.current = 0;
      // Whatever else is told has to be read first, unless there is nothing but that.
      const mayReload = notice === null || notice === 'connectionLost' || !page;
      if (!mayReload || (!notice && current === page?.revision)) return;
      await read(wanted.current.offset);
      // Before there were rows, nothing can have failed but reading them.
      setNotice((told) => (told === notice || !page ? null : told));
    } catch (error) {
      // The library changed while it was read: the next look finds it as it is then.
      if (error instanceof EditorRequestError && ['conflict', 'failed'].includes(error.kind)) return;
      // Without a network of its own, the browser cannot know.
      if (navigator.onLine) failures.current += 1;
      if (isEnd(error) || failures.current >= MOST_FAILURES) onEnd();
      else setNotice('connectionLost');
    }
  });
  const begin = useEffectEvent(() => void show(firstOffset));
  useEffect(() => {
    let isOver = false;
    let timer: ReturnType<typeof setTimeout>;
    const look = async () => {
      await lookAgain();
      if (!isOver) timer = setTimeout(look, LOOK_AGAIN_MS);
    };
    begin();
    timer = setTimeout(look, LOOK_AGAIN_MS);
    return () => {
      isOver = true;
      clearTimeout(timer);
    };
  }, []);

  return {
    page,
    offset,
    notice,
    reload: () => show(wanted.current.offset),
    previous: () => show(Math.max(0, offset - PAGE_SIZE)),
    next: () => show(page?.nextOffset ?? offset),
    /** Before the row at that index of the page; the one after the last stands on the next page. */
    async move(targetKey: string, index: number): Promise<void> {
      if (!page) return;
      const before = page.rows[index]?.key;
      const { nextOffset } = page;
      await inTurn(() => {
        if (before !== undefined || nextOffset === null) return moveBefore(targetKey, before ?? null);
        return change('moveFailed', async (expected) => {
          const after = await client.readPage(scope, nextOffset, 1);
          return client.moveBefore(scope, targetKey, after.rows[0]?.key ?? null, expected);
        });
      });
    },
    moveToStart: (targetKey: string) =>
      inTurn(async () => {
        let first: string | undefined;
        const isKnown = await attempt('firstPositionFailed', async () => {
          first = (await client.readPage(scope, 0, 1)).rows[0]?.key;
        });
        if (isKnown && first !== undefined && first !== targetKey) await moveBefore(targetKey, first);
      }),
    moveToEnd: (targetKey: string) => inTurn(() => moveBefore(targetKey, null)),
    setFavorite: (targetKey: string, isFavorite: boolean) =>
      inTurn(() =>
        change('favoriteFailed', (expected) => client.setFavorite(scope, targetKey, isFavorite, expected)),
      ),
  };
}
