import { normalizeDisplayText } from '../../core/displayText/normalizeDisplayText';
import type { ProviderProfile } from '../../core/providerProfile';
import { createShouldContinue, type ShouldContinue } from '../../core/timing/createShouldContinue';
import { getEpgLookupKeysForChannel } from '../../library/epgLookup/epgLookupKeys';
import type { EpgProgram, EpgRecord } from '../../library/epgTypes';
import { cancellationCheck } from '../../library/guide/XmltvImportCancelledError';
import type { LibraryChannel } from '../../library/libraryTypes';
import { clock } from '../../native/clock';
import { isJsonObject } from '../jsonObject';
import { requiresLocalProviderCredentials } from '../profileCredentials';
import type { ChannelGuideAnswer } from './portalGuide';
import { createProfileClient, requireStalkerIdentity } from './profileClient';

/** How long the conversion may hold up keys and drawing. */
const HOLD_MS = 16;
/** Other channels wait behind this one. */
const CHANNEL_PATIENCE_MS = 30_000;

export interface StalkerEpgRequest {
  profile: ProviderProfile;
  channels: readonly LibraryChannel[];
  startMs: number;
  endMs: number;
  shouldContinue: ShouldContinue;
  signal?: AbortSignal;
}

function remoteIdOf({ playbackLocator, providerItemId, streamId, id }: LibraryChannel): string {
  const located = playbackLocator?.source === 'stalker-api' ? playbackLocator.remoteId : undefined;
  return String(located || providerItemId || streamId || id);
}

const milliseconds = (seconds: unknown) => Number(seconds ?? Number.NaN) * 1000;
const displayText = (value: unknown) => normalizeDisplayText(String(value ?? ''));

function toProgrammes(
  records: readonly unknown[],
  channelId: string,
  { startMs, endMs }: Pick<StalkerEpgRequest, 'startMs' | 'endMs'>,
): EpgProgram[] {
  const programmes = new Map<string, EpgProgram>();
  for (const record of records) {
    if (!isJsonObject(record)) continue;
    const start = milliseconds(record.start_timestamp);
    const end = milliseconds(record.stop_timestamp);
    const isInWindow = start > 0 && end > start && end > startMs && start < endMs;
    if (!isInWindow || !Number.isFinite(end)) continue;
    const title = displayText(record.name ?? record.title);
    const key = `${start}/${end}/${title}`;
    if (programmes.has(key)) continue;
    programmes.set(key, {
      id: String(record.id ?? `${channelId}_${start}`),
      channelId,
      title,
      description: displayText(record.descr ?? record.description),
      start,
      end,
    });
  }
  return [...programmes.values()].sort((a, b) => a.start - b.start);
}

/** What is on now on a channel, and comes after: most portals have no more than that. */
export async function loadStalkerChannelEpg(
  {
    profile,
    channel,
    ...span
  }: { profile: ProviderProfile; channel: LibraryChannel; startMs: number; endMs: number },
  signal: AbortSignal,
): Promise<ChannelGuideAnswer<EpgProgram>> {
  requireStalkerIdentity(profile);
  const channelId = remoteIdOf(channel);
  const client = createProfileClient(profile, { overallTimeoutMs: CHANNEL_PATIENCE_MS, renewal: 'never' });
  const { programmes, askForAll } = await client.getChannelGuide(channelId, signal);
  return {
    programmes: toProgrammes(programmes, channelId, span),
    askForAll: askForAll && (async () => toProgrammes(await askForAll(), channelId, span)),
  };
}

/**
 * The portal's own guide of the channels, under each key by which a channel's programmes are looked up. Nothing where it has
 * none as a whole.
 */
export async function loadStalkerEpg(request: StalkerEpgRequest): Promise<EpgRecord | null> {
  const { profile, channels } = request;
  if (requiresLocalProviderCredentials(profile)) throw new Error('stalker credentials required');
  requireStalkerIdentity(profile);
  const channelIds = channels.map(remoteIdOf);
  const client = createProfileClient(profile, { renewal: 'inTurns' });
  const lists = await client.getEpgInfo({ ...request, channelIds });
  if (!lists) return null;

  const throwIfStopped = cancellationCheck(createShouldContinue(request), 'Stalker EPG cancelled');

  const epg: EpgRecord = Object.create(null);
  let pausedAt = clock.monotonicNow();
  for (const channel of channels) {
    if (clock.monotonicNow() - pausedAt >= HOLD_MS) {
      await clock.yieldToUi();
      pausedAt = clock.monotonicNow();
    }
    throwIfStopped();
    const remoteId = remoteIdOf(channel);
    const programmes = toProgrammes(lists.get(remoteId) ?? [], remoteId, request);
    if (programmes.length === 0) continue;
    for (const key of getEpgLookupKeysForChannel(channel)) epg[key] = programmes;
  }
  return epg;
}
