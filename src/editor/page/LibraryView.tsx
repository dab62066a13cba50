/*
 * Shows the lists of a television's library and lets its user go from one to another. LibraryView
 * reads the providers and then keeps one Place, the single record of which list is open. Places
 * answers a tab, another provider or the way back with a new Place, and PlaceRows loads and shows
 * its rows. The scope that scopeOf makes of the Place is also, as JSON, the key of PlaceRows, so
 * another list mounts it afresh and no rows or notices carry over.
 */
import { useEffect, useState } from 'react';
import type { LibraryEditorScope } from '../../library/editor/libraryEditorTypes';
import type { LibrarySection } from '../../library/libraryTypes';
import { type EditorClient, isEnd } from './EditorClient';
import { RowList } from './RowList';
import { t } from './translate';
import { useRows } from './useRows';

/**
 * `section` goes into the requests and `name` picks the text; they differ for 'vod', which is
 * shown as 'movies'.
 */
const SECTIONS: { section: LibrarySection; name: 'live' | 'movies' | 'series' }[] = [
  { section: 'live', name: 'live' },
  { section: 'vod', name: 'movies' },
  { section: 'series', name: 'series' },
];

interface Provider {
  id: string;
  title: string;
}

/**
 * The provider is kept while the favorites are open, so that a section chosen afterwards is again
 * one of the same provider.
 */
interface Place {
  providerId: string;
  section: LibrarySection | 'favorites';
  category: Category | null;
  /** The category that was open last in this list. */
  left?: Category;
}

interface Category {
  key: string;
  title: string;
  /** Where the page begins on which it stands. */
  offset: number;
}

const RETRY_MS = 1_000;
/**
 * The first try counts as well: ten failures with nine waits between them lead to onEnd, unless
 * isEnd recognises an error sooner.
 */
const MOST_TRIES = 10;

/**
 * `left` stays out of the scope, so remembering a category does not by itself mount the rows anew.
 */
function scopeOf({ providerId, section, category }: Place): LibraryEditorScope {
  if (section === 'favorites') return { kind: 'favorites' };
  return category
    ? { kind: 'items', providerId, section, categoryKey: category.key }
    : { kind: 'categories', providerId, section };
}

/** The button that led to a heading is gone, and with it the focus. */
function takeFocus(heading: HTMLElement | null): void {
  // React passes null when the heading goes. The function has to stay the same between renders: an
  // inline one would be called at each render and pull the focus back.
  if (!heading) return;
  heading.focus({ preventScroll: true });
  scrollTo(0, 0);
}

/**
 * `onEnd` has to keep its identity between renders. The effect depends on it, and a new function
 * would read the providers again and put the person back at the first list.
 */
export function LibraryView({ client, onEnd }: { client: EditorClient; onEnd(): void }) {
  const [providers, setProviders] = useState<Provider[]>([]);
  const [place, setPlace] = useState<Place | null>(null);
  useEffect(() => {
    let timer: ReturnType<typeof setTimeout>;
    let tries = 0;
    const read = () =>
      client.readProviders().then(
        (answer) => {
          const [first] = answer.providers;
          setProviders(answer.providers);
          // With no provider the page opens on the favorites. The id then reaches no request,
          // since scopeOf leaves it out there and Places hides the section tabs.
          setPlace({ providerId: first?.id ?? '', section: first ? 'live' : 'favorites', category: null });
        },
        (error) => {
          tries += 1;
          if (isEnd(error) || tries === MOST_TRIES) onEnd();
          else timer = setTimeout(read, RETRY_MS);
        },
      );
    void read();
    return () => clearTimeout(timer);
  }, [client, onEnd]);

  const stop = () => {
    // onEnd follows without waiting for the answer, so a slow request does not hold the page.
    void client.stop();
    onEnd();
  };
  return (
    <div className="library">
      <header>
        <h1 ref={takeFocus} tabIndex={-1}>
          {t('libraryOrder')}
        </h1>
        <button onClick={stop} type="button">
          {t('stop')}
        </button>
      </header>
      {place && (
        <>
          <Places onChange={setPlace} place={place} providers={providers} />
          <PlaceRows
            key={JSON.stringify(scopeOf(place))}
            client={client}
            onEnd={onEnd}
            onOpen={(category) => setPlace({ ...place, category })}
            place={place}
          />
        </>
      )}
    </div>
  );
}

interface PlacesProps {
  providers: readonly Provider[];
  place: Place;
  /**
   * Takes a whole Place, not a part to merge: whoever leaves out `left` makes the list forget it.
   */
  onChange(place: Place): void;
}

function Places({ providers, place, onChange }: PlacesProps) {
  // Pressing the section that is already open also leads out of a category. As `left` is not
  // passed on, the categories then begin at their first page, unlike after Trail.
  const tab = (section: Place['section'], label: string) => (
    <button
      key={section}
      aria-pressed={place.section === section}
      onClick={() => onChange({ providerId: place.providerId, section, category: null })}
      type="button"
    >
      {label}
    </button>
  );
  return (
    <nav>
      {providers.length > 1 && (
        <label>
          <span>{t('provider')}</span>
          <select
            disabled={place.section === 'favorites'}
            onChange={({ target }) =>
              onChange({ providerId: target.value, section: place.section, category: null })
            }
            value={place.providerId}
          >
            {providers.map(({ id, title }) => (
              <option key={id} value={id}>
                {title}
              </option>
            ))}
          </select>
        </label>
      )}
      <fieldset aria-label={t('section')}>
        {providers.length > 0 && SECTIONS.map(({ section, name }) => tab(section, t(name)))}
        {tab('favorites', t('favorites'))}
      </fieldset>
      {place.category && (
        <Trail
          onLeave={() => onChange({ ...place, category: null, left: place.category ?? undefined })}
          title={place.category.title}
        />
      )}
    </nav>
  );
}

/**
 * Mounted when a category opens, which is what makes takeFocus run for its title. The tabIndex of
 * -1 lets the title take that focus without becoming a stop for the Tab key.
 */
function Trail({ title, onLeave }: { title: string; onLeave(): void }) {
  return (
    <div className="trail">
      <button onClick={onLeave} type="button">
        ‹ {t('categories')}
      </button>
      <h2 ref={takeFocus} tabIndex={-1}>
        {title}
      </h2>
    </div>
  );
}

interface PlaceRowsProps {
  client: EditorClient;
  place: Place;
  onOpen(category: Category): void;
  onEnd(): void;
}

function PlaceRows({ client, place, onOpen, onEnd }: PlaceRowsProps) {
  // Opening a category spreads the old Place, so an earlier `left` may still be in it. It must not
  // decide where the items of the category begin.
  const left = place.category ? undefined : place.left;
  // The first offset counts only on mounting. A category opened from the page at offset 200 comes
  // back as `left` with 200, so the categories begin there and RowList can focus its row.
  const rows = useRows(client, scopeOf(place), onEnd, left?.offset ?? 0);
  const { page, offset, notice } = rows;
  const turnTo = async (turn: () => Promise<boolean>) => {
    // After a failed read the old rows stay, and the view stays with them.
    if (await turn()) scrollTo(0, 0);
  };
  // RowList gets either onOpen, in the list of categories, or onFavorite, elsewhere. The position
  // counts from one: 37 rows at offset 100 are shown as 101 to 137. The loose comparison with null
  // turns "next" off both before there is a page and on the last one.
  return (
    <main>
      {!notice && <p className="connected">{t('connected')}</p>}
      <p className="notice" role="alert">
        {notice && t(notice)}
      </p>
      <p className="hint">{t('moveHint')}</p>
      {page && (
        <RowList
          leftKey={left?.key}
          offset={offset}
          onFavorite={place.section === 'favorites' || place.category ? rows.setFavorite : undefined}
          onMove={rows.move}
          onMoveToEnd={rows.moveToEnd}
          onMoveToStart={rows.moveToStart}
          onOpen={
            place.section !== 'favorites' && !place.category
              ? (category) => onOpen({ ...category, offset })
              : undefined
          }
          rows={page.rows}
        />
      )}
      {page?.rows.length === 0 && <p className="empty">{t('empty')}</p>}
      <footer>
        <FooterButton
          isDisabled={offset === 0}
          label={t('previous')}
          onPress={() => turnTo(rows.previous)}
          sign="‹"
        />
        <span role="status">
          {page &&
            page.rows.length > 0 &&
            t('position', { first: offset + 1, last: offset + page.rows.length, total: page.total })}
        </span>
        <FooterButton
          isDisabled={page?.nextOffset == null}
          label={t('next')}
          onPress={() => turnTo(rows.next)}
          sign="›"
        />
        <FooterButton label={t('reload')} onPress={rows.reload} sign="↻" />
      </footer>
    </main>
  );
}

interface FooterButtonProps {
  sign: string;
  label: string;
  isDisabled?: boolean;
  onPress(): void;
}

/** A phone has room for the sign alone. */
function FooterButton({ sign, label, isDisabled = false, onPress }: FooterButtonProps) {
  // aria-disabled alone stops no click, so the handler is left out too.
  return (
    <button
      // A disabled one would lose the focus on the last page.
      aria-disabled={isDisabled}
      aria-label={label}
      onClick={isDisabled ? undefined : onPress}
      title={label}
      type="button"
    >
      <span className="sign">{sign}</span>
      <span className="label">{label}</span>
    </button>
  );
}
