import { type KeyboardEvent, useEffect, useRef, useState } from 'react';
import type { LibraryEditorRow } from '../../library/editor/libraryEditorTypes';
import { t } from './translate';
import { useRowDrag } from './useRowDrag';

interface RowListProps {
  rows: readonly LibraryEditorRow[];
  offset: number;
  /** Before the row that stands at the index now; one past the last row is its end. */
  onMove(key: string, index: number): Promise<void>;
  onMoveToStart(key: string): Promise<void>;
  onMoveToEnd(key: string): Promise<void>;
  onFavorite?(key: string, isFavorite: boolean): Promise<void>;
  onOpen?(category: { key: string; title: string }): void;
}

/** A row that the keyboard holds, and the gap that it would go to. */
interface Held {
  key: string;
  gap: number;
}

export function RowList({ rows, offset, onMove, ...actions }: RowListProps) {
  const listRef = useRef<HTMLOListElement>(null);
  const [held, setHeld] = useState<Held | null>(null);
  const [told, setTold] = useState('');
  const focusKey = useRef<string | null>(null);
  const drag = useRowDrag(listRef, (key, gap) => place(key, gap));
  const target = drag ?? held;

  // The moved row is another element by now.
  useEffect(() => {
    if (focusKey.current === null || rows.length === 0) return;
    const handle = listRef.current?.querySelector<HTMLElement>(
      `[data-key="${CSS.escape(focusKey.current)}"] .handle`,
    );
    focusKey.current = null;
    handle?.focus();
  }, [rows]);

  const indexOf = (key: string) => rows.findIndex((row) => row.key === key);

  function place(key: string, gap: number): void {
    setHeld(null);
    const index = indexOf(key);
    if (index < 0 || gap === index || gap === index + 1) return;
    focusKey.current = key;
    void onMove(key, gap);
  }

  function pick(key: string): void {
    setTold(t('choosePosition'));
    setHeld({ key, gap: indexOf(key) });
  }

  function onKeyDown(event: KeyboardEvent, key: string): void {
    if (held?.key !== key) return;
    const index = indexOf(key);
    /** The place that it would have: the row itself takes none on the way down. */
    const position = held.gap > index ? held.gap - 1 : held.gap;
    const step = { ArrowUp: -1, ArrowDown: 1 }[event.key];
    if (step) {
      const next = Math.min(Math.max(position + step, 0), rows.length - 1);
      setHeld({ key, gap: next > index ? next + 1 : next });
      setTold(t('movePosition', { position: offset + next + 1 }));
    } else if (event.key === 'Enter' || event.key === ' ') place(key, held.gap);
    else if (event.key === 'Escape') {
      setHeld(null);
      setTold(t('moveCancelled'));
    } else return;
    event.preventDefault();
  }

  return (
    <>
      <p aria-live="polite" className="told">
        {told}
      </p>
      <ol ref={listRef} className={drag ? 'dragging' : undefined}>
        {rows.map((row, index) => (
          <li
            key={row.key}
            className={[
              target?.key === row.key && 'held',
              target?.gap === index && 'before',
              target?.gap === rows.length && index === rows.length - 1 && 'after',
            ]
              .filter(Boolean)
              .join(' ')}
            data-key={row.key}
          >
            <button
              aria-label={t('moveLabel', { title: row.title })}
              aria-pressed={held?.key === row.key}
              className="handle"
              onBlur={() => setHeld(null)}
              onClick={() => held?.key !== row.key && pick(row.key)}
              onKeyDown={(event) => onKeyDown(event, row.key)}
              title={t('move')}
              type="button"
            >
              ⠿
            </button>
            <span className="place">{offset + index + 1}</span>
            <span className="title">{row.title}</span>
            {row.count !== undefined && <span className="count">{row.count}</span>}
            {held?.key === row.key && (
              <span className="ends">
                <EndButton label={t('moveStart')} onPress={() => actions.onMoveToStart(row.key)} />
                <EndButton label={t('moveEnd')} onPress={() => actions.onMoveToEnd(row.key)} />
              </span>
            )}
            <RowAction {...actions} row={row} />
          </li>
        ))}
      </ol>
    </>
  );
}

/** Pressed before the handle loses the focus, and with it the row. */
function EndButton({ label, onPress }: { label: string; onPress(): void }) {
  return (
    <button onPointerDown={onPress} tabIndex={-1} type="button">
      {label}
    </button>
  );
}

function RowAction({
  row,
  onFavorite,
  onOpen,
}: Pick<RowListProps, 'onFavorite' | 'onOpen'> & { row: LibraryEditorRow }) {
  const { key, title, isFavorite = false } = row;
  if (onOpen) {
    return (
      <button className="open" onClick={() => onOpen({ key, title })} type="button">
        {t('open')} ›
      </button>
    );
  }
  return (
    onFavorite && (
      <button
        aria-label={t(isFavorite ? 'removeFavoriteLabel' : 'addFavoriteLabel', { title })}
        aria-pressed={isFavorite}
        className="favorite"
        onClick={() => onFavorite(key, !isFavorite)}
        title={t(isFavorite ? 'removeFavorite' : 'addFavorite')}
        type="button"
      >
        {isFavorite ? '♥' : '♡'}
      </button>
    )
  );
}
