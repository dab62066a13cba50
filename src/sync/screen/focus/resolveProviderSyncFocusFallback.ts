/*
 * Picks the key that takes the focus when the wanted one may be out of the order: the key itself,
 * then its substitutes, then the first of the order.
 */
import type { ProviderSyncFocusKey } from './buildProviderSyncFocusOrder';

const SUBSTITUTES: Partial<Record<ProviderSyncFocusKey, ProviderSyncFocusKey>> = {
  connect: 'check',
  migrate: 'check',
  create: 'advanced',
  rotate: 'advanced',
  reset: 'advanced',
  resume: 'advanced',
  delete: 'advanced',
  'use-remote': 'automatic-sync',
  'replace-remote': 'automatic-sync',
};

/** Who has the focus in place of a control that may not be able to. */
export function resolveProviderSyncFocusFallback(
  key: ProviderSyncFocusKey,
  order: readonly ProviderSyncFocusKey[],
): ProviderSyncFocusKey {
  // Pairing controls share two substitutes tried in turn; the others have one at most, and
  // undefined is skipped below.
  const substitutes: (ProviderSyncFocusKey | undefined)[] = key.startsWith('pair-')
    ? ['pair-another-device', 'automatic-sync']
    : [SUBSTITUTES[key]];
  const candidates = [key, ...substitutes];
  return candidates.find((candidate) => candidate && order.includes(candidate)) ?? order[0] ?? 'back';
}
