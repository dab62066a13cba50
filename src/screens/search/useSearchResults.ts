import { useEffect, useMemo, useRef, useState } from 'react';
import { mergeUniqueLibrarySearchResults } from '../../library/search/mergeLibrarySearchResults';
import { clock } from '../../native/clock';
import { useIPTVEpgLibrary, useIPTVLibraryAccess, useIPTVParental, useIPTVProfiles } from '../../state';
import type { SearchHit } from './SearchHit';
import { queryEpgSearchResults, queryStoredEpgSearchResults } from './searchGuide';

const MOST_HITS = 100;
const SETTLE_MS = 300;

interface Found {
  /** What the hits answer. */
  run: string;
  /** What people asked, whatever has become of the library since. */
  question: string;
  hits: readonly SearchHit[];
  /** Those of the guide are among them. */
  isWhole: boolean;
}

const NOTHING: Found = { run: '', question: '', hits: [], isWhole: true };

/** Finds what people type, as soon as they rest. */
export function useSearchResults(typedText: string, includeAllProviders: boolean) {
  const { querySearch, findChannelsByGuideKey, activeProviderId, catalogRevision } = useIPTVLibraryAccess();
  const { epg } = useIPTVEpgLibrary();
  const { isAdultUnlocked } = useIPTVParental();
  const { profiles, currentProfile } = useIPTVProfiles();
  const [rested, setRested] = useState('');
  const typed = typedText.trim();
  // An emptied field has forgotten at once what was in it.
  const query = typed && rested;
  useEffect(() => {
    if (typed) return clock.setTimer(() => setRested(typed), SETTLE_MS);
    setRested('');
  }, [typed]);

  const providerIds = includeAllProviders ? profiles.map(({ id }) => id) : [activeProviderId ?? ''];
  const providers = JSON.stringify(providerIds);
  const question = JSON.stringify([query, providers]);
  // A hit says whether it is the current provider's.
  const run = query && JSON.stringify([question, currentProfile?.id, isAdultUnlocked, catalogRevision]);
  const [found, setFound] = useState(NOTHING);
  /** What runs now changes by itself: the library is not asked again for it. */
  const library = useRef<{ run: string; answer: Promise<readonly SearchHit[]> }>(null);

  useEffect(() => {
    if (!run) return setFound(NOTHING);
    let isCurrent = true;
    const show = (hits: readonly SearchHit[], isWhole: boolean) => {
      if (isCurrent)
        setFound((known) => (isWhole || known.run !== run ? { run, question, hits, isWhole } : known));
    };
    const asked = { includeAllProviders, includeAdult: isAdultUnlocked, limit: MOST_HITS };
    if (library.current?.run !== run)
      library.current = { run, answer: querySearch({ ...asked, search: query }) };
    const guide = {
      search: query,
      findChannels: findChannelsByGuideKey,
      canShowAdultResults: isAdultUnlocked,
      limit: MOST_HITS,
    };
    const find = async (known: readonly SearchHit[]) => {
      show(known, false);
      // They come first: for one of the guide there would be no place.
      if (known.length >= MOST_HITS) return known;
      const programmes = await Promise.all([
        queryEpgSearchResults({ ...guide, epg }),
        queryStoredEpgSearchResults({ ...guide, providerIds: JSON.parse(providers) }),
      ]);
      return programmes.reduce(joinHits, known);
    };
    library.current.answer.then(find).then(
      (hits) => show(hits, true),
      () => {
        library.current = null;
        show([], true);
      },
    );
    return () => {
      isCurrent = false;
    };
  }, [
    run,
    question,
    query,
    providers,
    epg,
    includeAllProviders,
    isAdultUnlocked,
    querySearch,
    findChannelsByGuideKey,
  ]);

  const hits = useMemo(
    () => (isAdultUnlocked ? found.hits : found.hits.filter(({ isAdult }) => !isAdult)),
    [isAdultUnlocked, found.hits],
  );

  return {
    query,
    // Until the newer answer is there, the list stays as it is, but for what has been locked.
    hits: run ? hits : NOTHING.hits,
    answered: found.question,
    isLoading: run !== '' && !(found.run === run && found.isWhole),
    submit: () => setRested(typed),
  };
}

const joinHits = (first: readonly SearchHit[], second: readonly SearchHit[]): readonly SearchHit[] =>
  mergeUniqueLibrarySearchResults(first, second, MOST_HITS);
