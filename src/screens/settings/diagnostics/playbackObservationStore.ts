import { logger } from '../../../core/logging/logger';
import { AsyncStorage, getJsonItem, setJsonItem } from '../../../core/storage/asyncStorage';
import { PLAYBACK_OBSERVATIONS_STORAGE_KEY } from '../../../core/storage/storageKeys';
import { mergePlaybackObservation, type PlaybackObservation } from './playbackObservations';

const TEXTS = ['sourceHash', 'runtimePlatform', 'backend', 'effectivePlayer', 'outcome'];
const NUMBERS = ['count', 'firstSeenAt', 'lastSeenAt'];

function isObservation(stored: unknown): stored is PlaybackObservation {
  if (typeof stored !== 'object' || stored === null) return false;
  const fields = stored as Record<string, unknown>;
  return (
    fields.version === 1 &&
    TEXTS.every((name) => typeof fields[name] === 'string') &&
    NUMBERS.every((name) => typeof fields[name] === 'number')
  );
}

async function read(): Promise<PlaybackObservation[]> {
  const stored = await getJsonItem<unknown>(PLAYBACK_OBSERVATIONS_STORAGE_KEY);
  return Array.isArray(stored) ? stored.filter(isObservation) : [];
}

const LOG = '[playerPlaybackTelemetry]';

export async function getPlaybackObservations(): Promise<PlaybackObservation[]> {
  try {
    return await read();
  } catch (error) {
    logger.warn(`${LOG} Failed to read playback observations`, error);
    return [];
  }
}

/** One at a time: the next one reads what this one writes. */
export async function recordPlaybackObservation(observation: PlaybackObservation): Promise<void> {
  try {
    const merged = mergePlaybackObservation(await read(), observation);
    await setJsonItem(PLAYBACK_OBSERVATIONS_STORAGE_KEY, merged);
  } catch (error) {
    logger.warn(`${LOG} Failed to record playback observation`, error);
  }
}

export async function clearPlaybackObservations(): Promise<void> {
  try {
    await AsyncStorage.removeItem(PLAYBACK_OBSERVATIONS_STORAGE_KEY);
  } catch (error) {
    logger.warn(`${LOG} Failed to clear playback observations`, error);
  }
}
