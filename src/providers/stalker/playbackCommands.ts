import type { ProviderProfile } from '../../core/providerProfile';
import type { ProviderPlaybackLocator } from '../../library/libraryTypes';
import { mayEndWithSession } from './playbackLink';
import { getStalkerPortalAddress } from './profileClient';

const MAX_COMMANDS = 256;

/** Commands can hold tokens: they are kept in memory only, the earliest first. */
const commands = new Map<string, string>();

function keyOf(profile: ProviderProfile, locator: ProviderPlaybackLocator): string {
  const { section, remoteId, seriesId = '', episodeId = '' } = locator;
  const source = [profile.id, getStalkerPortalAddress(profile), profile.macAddress ?? ''];
  return [...source, section, remoteId, seriesId, episodeId].join('\0');
}

/** Keeps the locator's command, if it has one that lasts, for the next time the item is played. */
export function rememberStalkerPlaybackCommand(
  profile: ProviderProfile,
  locator: ProviderPlaybackLocator,
): void {
  const { command } = locator;
  if (command && !mayEndWithSession(command)) remember(keyOf(profile, locator), command);
}

function remember(key: string, command: string): void {
  if (!commands.has(key) && commands.size >= MAX_COMMANDS) {
    const [earliest] = commands.keys();
    commands.delete(earliest!);
  }
  commands.set(key, command);
}

/** By keys that another script of the app can remember them under. */
export const listPlaybackCommands = (): [key: string, command: string][] => [...commands];

export function takeOverPlaybackCommands(others: readonly [key: string, command: string][]): void {
  for (const [key, command] of others) remember(key, command);
}

export function recallStalkerPlaybackCommand(
  profile: ProviderProfile,
  locator: ProviderPlaybackLocator,
): string | undefined {
  return commands.get(keyOf(profile, locator));
}
