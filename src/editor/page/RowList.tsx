import { type FocusEvent, type KeyboardEvent, useEffect, useRef, useState } from 'react';
import type { LibraryEditorRow } from '../../library/editor/libraryEditorTypes';
import { t } from './translate';
import { useRowDrag } from './useRowDrag';

interface RowListProps {
  rows: readonly LibraryEditorRow[];
  offset: number;
  /** The category that was left for this list. */
  leftKey?: string;
  /** Before the row that stands at the index now; one past the last row is its end. */
  onMove(key: string, index: number): Promise<void>;
  onMoveToStart(key: string): Promise<void>;
  onMoveToEnd(key: string): Promise<void>;
  onFavorite?(key: string, isFavorite: boolean): Promise<void>;
  onOpen?(category: { key: string; title: string }): void;
}

/** Where the focus belongs when its row has gone to another page, or out of the list. */
interface FocusPlace {
  key: string;
  index: number;
  button: 'handle' | 'open' | 'favorite';
}

/** A row that the keyboard holds, and the gap that it would go to. */
interface Held {
  key: string;
  gap: number;
}

export function RowList({ rows, offset, leftKey, onMove, onFavorite, onOpen, ...ends }: RowListProps) {
  const listRef = useRef<HTMLOListElement>(null);
  const [held, setHeld] = useState<Held | null>(null);
  const [told, setTold] = useState('');
  const focusPlace = useRef<FocusPlace | null>(leftKey ? { key: leftKey, index: 0, button: 'open' } : null);
  const drag = useRowDrag(listRef, (key, gap) => place(key, gap));
  const target = drag ?? held;

  useEffect(() => {
    const place = focusPlace.current;
    focusPlace.current = null;
    if (!place) return;
    const index = rows.findIndex((row) => row.key === place.key);
    const row = listRef.current?.children[index < 0 ? Math.min(place.index, rows.length - 1) : index];
    const button = row?.querySelector<HTMLElement>(`.${place.button}`);
    // The person may have gone on to something else.
    if (!button || ![button, document.body].includes(document.activeElement as HTMLElement)) return;
    button.focus();
    // A moved row has kept the focus, but has not taken the view along.
    if (place.button === 'handle') button.scrollIntoView({ block: 'nearest' });
  }, [rows]);

  const indexOf = (key: string) => rows.findIndex((row) => row.key === key);

  function place(key: string, gap: number): void {
    setHeld(null);
    setTold('');
    const index = indexOf(key);
    if (index < 0 || gap === index || gap === index + 1) return;
    focusPlace.current = { key, index, button: 'handle' };
    void onMove(key, gap);
  }

  function placeAtEnd(key: string, move: (key: string) => Promise<void>): void {
    focusHandle(key);
    setHeld(null);
    setTold('');
    focusPlace.current = { key, index: indexOf(key), button: 'handle' };
    void move(key);
  }

  function focusHandle(key: string): void {
    listRef.current?.children[indexOf(key)]?.querySelector<HTMLElement>('.handle')?.focus();
  }

  function pick(key: string): void {
    // Safari gives no focus to a button that is clicked, and the arrow keys would go nowhere.
    focusHandle(key);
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
      listRef.current?.children[next]?.scrollIntoView({ block: 'nearest' });
      setTold(t('movePosition', { position: offset + next + 1 }));
    } else if (event.key === 'Escape') cancel(key);
    else return;
    event.preventDefault();
  }

  function cancel(key: string): void {
    focusHandle(key);
    setHeld(null);
    setTold(t('moveCancelled'));
  }

  /** The way from the handle to the buttons beside it leaves the row held. */
  function letGo({ currentTarget, relatedTarget }: FocusEvent): void {
    if (!currentTarget.closest('li')?.contains(relatedTarget as Node | null)) setHeld(null);
  }

  function favor(key: string, isFavorite: boolean): void {
    focusPlace.current = { key, index: indexOf(key), button: 'favorite' };
    void onFavorite?.(key, isFavorite);
  }

  const endButton = (key: string, label: string, move: (key: string) => Promise<void>) => (
    <button
      onBlur={letGo}
      onClick={() => placeAtEnd(key, move)}
      onKeyDown={(event) => event.key === 'Escape' && cancel(key)}
      // Else the handle would lose the focus, and with it the row, before the click.
      onMouseDown={(event) => event.preventDefault()}
      type="button"
    >
      {label}
    </button>
  );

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
              onBlur={letGo}
              onClick={() => (held?.key === row.key ? place(row.key, held.gap) : pick(row.key))}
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
                {endButton(row.key, t('moveStart'), ends.onMoveToStart)}
                {endButton(row.key, t('moveEnd'), ends.onMoveToEnd)}
              </span>
            )}
            <RowAction onFavorite={onFavorite && favor} onOpen={onOpen} row={row} />
          </li>
        ))}
      </ol>
    </>
  );
}

function RowAction({
  row,
  onFavorite,
  onOpen,
}: {
  row: LibraryEditorRow;
  onFavorite?(key: string, isFavorite: boolean): void;
  onOpen?: RowListProps['onOpen'];
}) {
  const { key, title, isFavorite = false } = row;
  if (onOpen) {
    return (
      <button
        aria-label={`${t('open')}: ${title}`}
        className="open"
        onClick={() => onOpen({ key, title })}
        type="button"
      >
        <span className="label">{t('open')}</span> ›
      </button>
    );
  }
  return (
    onFavorite && (
      <button
        aria-label={t(isFavorite ? 'removeFavoriteLabel' : 'addFavoriteLabel', { title })}
        className={isFavorite ? 'favorite chosen' : 'favorite'}
        onClick={() => onFavorite(key, !isFavorite)}
        title={t(isFavorite ? 'removeFavorite' : 'addFavorite')}
        type="button"
      >
        {isFavorite ? '♥' : '♡'}
      </button>
    )
  );
}
