import { formatNumber } from '../../core/i18n/formatNumber';
import type { TranslationKey } from '../../core/i18n/resources';
import { getProfileHost } from '../../core/profiles/profileDisplayName';
import type { ProviderProfile, ProviderType } from '../../core/providerProfile';

const KIND_LABELS: Record<ProviderType, string> = {
  m3u: 'M3U',
  xtream: 'Xtream',
  linkvane: 'Linkvane',
  stalker: 'Stalker',
};

export function getProfileDisplaySubtitle(profile: ProviderProfile): string {
  const host = getProfileHost(profile);
  return KIND_LABELS[profile.type] + (host ? ` · ${host}` : '');
}

interface ProviderFact {
  labelKey: TranslationKey;
  value: string | undefined;
}

/** What is known of the account; nothing before it was loaded once. */
export function listProviderFacts(
  { type, providerInfo: info }: ProviderProfile,
  language: string,
): ProviderFact[] {
  if (!info) return [];
  const count = (value?: number) => (value === undefined ? undefined : formatNumber(value, language));
  const facts: ProviderFact[] = [
    { labelKey: 'channelsCount', value: count(info.channelsCount) },
    { labelKey: 'moviesCount', value: count(info.moviesCount) },
    { labelKey: 'seriesCount', value: count(info.seriesCount) },
  ];
  if (type !== 'xtream') return facts;
  const expiry = Number(info.expiryDate);
  return [
    ...facts,
    { labelKey: 'connections', value: `${info.activeConnections ?? '-'} / ${info.maxConnections ?? '-'}` },
    {
      labelKey: 'expiryDate',
      value: expiry > 0 ? new Date(expiry * 1000).toLocaleDateString(language) : undefined,
    },
  ];
}
