import { useEffect, useState } from 'react';
import { mergeUniqueLibrarySearchResults } from '../../library/search/mergeLibrarySearchResults';
import { clock } from '../../native/clock';
import { useIPTVEpgLibrary, useIPTVLibraryAccess, useIPTVParental, useIPTVProfiles } from '../../state';
import type { SearchHit } from './SearchHit';
import { queryEpgSearchResults, queryStoredEpgSearchResults } from './searchGuide';

const MOST_HITS = 100;
const SETTLE_MS = 300;
const NO_HITS: readonly SearchHit[] = [];

interface Found<T> {
  /** What it answers. */
  run: string;
  hits: readonly T[];
}

const NOTHING: Found<never> = { run: '', hits: [] };

/** Finds what people type, as soon as they rest. */
export function useSearchResults(typedText: string, includeAllProviders: boolean) {
  const { querySearch, findChannelsByGuideKey, activeProviderId, catalogRevision } = useIPTVLibraryAccess();
  const { epg } = useIPTVEpgLibrary();
  const { isAdultUnlocked } = useIPTVParental();
  const { profiles } = useIPTVProfiles();
  const [query, setQuery] = useState('');
  const typed = typedText.trim();
  useEffect(() => clock.setTimer(() => setQuery(typed), SETTLE_MS), [typed]);

  const providerIds = includeAllProviders
    ? profiles.map(({ id }) => id)
    : [activeProviderId].filter((id) => id !== undefined);
  const providers = JSON.stringify(providerIds);
  const run = query && JSON.stringify([query, providers, isAdultUnlocked, catalogRevision]);
  const [library, setLibrary] = useState<Found<SearchHit>>(NOTHING);
  const [guide, setGuide] = useState<Found<SearchHit>>(NOTHING);

  useEffect(() => {
    if (!run) return;
    let isCurrent = true;
    const show = (hits: readonly SearchHit[]) => isCurrent && setLibrary({ run, hits });
    querySearch({ search: query, includeAllProviders, includeAdult: isAdultUnlocked, limit: MOST_HITS }).then(
      show,
      () => show([]),
    );
    return () => {
      isCurrent = false;
    };
  }, [run, query, includeAllProviders, isAdultUnlocked, querySearch]);

  // What runs now changes by itself; the library need not be asked again for it.
  useEffect(() => {
    if (!run) return;
    let isCurrent = true;
    const asked = {
      search: query,
      findChannels: findChannelsByGuideKey,
      canShowAdultResults: isAdultUnlocked,
      limit: MOST_HITS,
    };
    Promise.all([
      queryEpgSearchResults({ ...asked, epg }),
      queryStoredEpgSearchResults({ ...asked, providerIds: JSON.parse(providers) }),
    ]).then(
      ([now, stored]) =>
        isCurrent && setGuide({ run, hits: mergeUniqueLibrarySearchResults(now, stored, MOST_HITS) }),
      () => isCurrent && setGuide({ run, hits: [] }),
    );
    return () => {
      isCurrent = false;
    };
  }, [run, query, providers, epg, isAdultUnlocked, findChannelsByGuideKey]);

  const isLoading = run !== '' && (library.run !== run || guide.run !== run);
  // Until the newer answer is there, the list stays as it is.
  const hits = run
    ? mergeUniqueLibrarySearchResults<SearchHit>(library.hits, guide.hits, MOST_HITS)
    : NO_HITS;
  return { query, hits, isLoading, submit: () => setQuery(typed) };
}
