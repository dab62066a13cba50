import { useEffect, useInsertionEffect, useMemo, useState } from 'react';
import { TvListFocusRequest, type TvListFocusRequestOptions } from './TvListFocusRequest';

/**
 * The way back into a list or grid, one for every screen that has one. The item with the preferred key is given
 * `hasTVPreferredFocus`; each item reports its focus to `markItemFocused`, other controls theirs to `withdraw`.
 */
export function useTvListFocusRequest(options: TvListFocusRequestOptions) {
  const { itemKeys, isReady, hasMore } = options;
  const [preferredKey, setPreferredKey] = useState<string | null>(null);
  const [request] = useState(() => new TvListFocusRequest(options, setPreferredKey));
  useInsertionEffect(() => {
    request.options = options;
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: a change of the list may be what the request waits for
  useEffect(() => request.serve(), [request, itemKeys, isReady, hasMore]);
  useEffect(() => request.withdraw, [request]);
  const actions = useMemo(
    () => ({
      requestFocus: (explicitKey?: string | null) => request.request(explicitKey),
      markItemFocused: (key: string) => request.markItemFocused(key),
      withdraw: request.withdraw,
    }),
    [request],
  );
  return { preferredKey, ...actions };
}
