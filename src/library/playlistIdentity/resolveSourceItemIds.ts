import { fingerprint } from '../../core/fingerprint';
import { signatureText } from './signatureText';
import { canonicalizeStreamLocator } from './streamLocator';

export interface SourceItem {
  stableProviderItemId?: string;
  kind: string;
  title?: string;
  group?: string;
  seasonNumber?: number;
  episodeNumber?: number;
  streamLocator?: string;
}

function sourceItemId(entry: SourceItem): string {
  const stableId = signatureText(entry.stableProviderItemId);
  if (stableId) return `id:${encodeURIComponent(stableId)}`;
  const fields = [
    entry.kind,
    signatureText(entry.title),
    signatureText(entry.group),
    entry.seasonNumber,
    entry.episodeNumber,
    entry.streamLocator && canonicalizeStreamLocator(entry.streamLocator),
  ];
  return `fp:${fingerprint(fields.join('|'))}`;
}

/** Ids for entries of any source: the provider's own where it gives one. One id per entry, in order. */
export function resolveSourceItemIds(entries: readonly SourceItem[]): string[] {
  return entries.map(sourceItemId);
}
