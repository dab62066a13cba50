import { useEffect, useState } from 'react';
import type { LibraryEditorScope } from '../../library/editor/libraryEditorTypes';
import type { LibrarySection } from '../../library/libraryTypes';
import type { EditorClient } from './EditorClient';
import { RowList } from './RowList';
import { t } from './translate';
import { useRows } from './useRows';

const SECTIONS: { section: LibrarySection; name: 'live' | 'movies' | 'series' }[] = [
  { section: 'live', name: 'live' },
  { section: 'vod', name: 'movies' },
  { section: 'series', name: 'series' },
];

interface Provider {
  id: string;
  title: string;
}

interface Place {
  providerId: string;
  section: LibrarySection | 'favorites';
  category: { key: string; title: string } | null;
}

function scopeOf({ providerId, section, category }: Place): LibraryEditorScope {
  if (section === 'favorites') return { kind: 'favorites' };
  return category
    ? { kind: 'items', providerId, section, categoryKey: category.key }
    : { kind: 'categories', providerId, section };
}

export function LibraryView({ client, onEnd }: { client: EditorClient; onEnd(): void }) {
  const [providers, setProviders] = useState<Provider[]>([]);
  const [place, setPlace] = useState<Place | null>(null);
  useEffect(() => {
    client.readProviders().then((answer) => {
      const [first] = answer.providers;
      setProviders(answer.providers);
      setPlace({ providerId: first?.id ?? '', section: first ? 'live' : 'favorites', category: null });
    }, onEnd);
  }, [client, onEnd]);

  const stop = () => {
    void client.stop();
    onEnd();
  };
  return (
    <div className="library">
      <header>
        <h1>{t('libraryOrder')}</h1>
        <span className="connected">{t('connected')}</span>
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
  onChange(place: Place): void;
}

function Places({ providers, place, onChange }: PlacesProps) {
  const tab = (section: Place['section'], label: string) => (
    <button
      key={section}
      aria-pressed={place.section === section}
      onClick={() => onChange({ ...place, section, category: null })}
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
            onChange={({ target }) => onChange({ ...place, providerId: target.value, category: null })}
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
        <div className="trail">
          <button onClick={() => onChange({ ...place, category: null })} type="button">
            ‹ {t('categories')}
          </button>
          <h2>{place.category.title}</h2>
        </div>
      )}
    </nav>
  );
}

interface PlaceRowsProps {
  client: EditorClient;
  place: Place;
  onOpen(category: { key: string; title: string }): void;
  onEnd(): void;
}

function PlaceRows({ client, place, onOpen, onEnd }: PlaceRowsProps) {
  const rows = useRows(client, scopeOf(place), onEnd);
  const { page, offset, notice } = rows;
  const first = page && page.rows.length > 0 ? offset + 1 : 0;
  return (
    <main>
      <p className="hint">{t('moveHint')}</p>
      <p className="notice" role="alert">
        {notice && t(notice)}
      </p>
      {page && (
        <RowList
          offset={offset}
          onFavorite={place.section === 'favorites' || place.category ? rows.setFavorite : undefined}
          onMove={rows.move}
          onMoveToEnd={rows.moveToEnd}
          onMoveToStart={rows.moveToStart}
          onOpen={place.section !== 'favorites' && !place.category ? onOpen : undefined}
          rows={page.rows}
        />
      )}
      {page?.rows.length === 0 && <p className="empty">{t('empty')}</p>}
      <footer>
        <FooterButton isDisabled={offset === 0} label={t('previous')} onPress={rows.previous} sign="‹" />
        <span>{page && t('position', { first, last: offset + page.rows.length, total: page.total })}</span>
        <FooterButton isDisabled={page?.nextOffset == null} label={t('next')} onPress={rows.next} sign="›" />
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
  return (
    <button aria-label={label} disabled={isDisabled} onClick={onPress} title={label} type="button">
      <span className="sign">{sign}</span>
      <span className="label">{label}</span>
    </button>
  );
}
