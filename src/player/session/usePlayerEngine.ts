import { useCallback } from 'react';
import { useTranslation } from 'react-i18next';
import { isTV, platformOS } from '../../core/device/runtimePlatform';
import { detectStreamKind } from '../../core/playerBackend/detectStreamKind';
import type { PlayerType } from '../../core/playerBackend/playerBackendTable';
import { useSettings } from '../../core/settings/SettingsProvider';
import type { PlaybackStream } from '../../library/playback/PlaybackStream';
import { usePlayerBackendPinning } from '../backend/usePlayerBackendPinning';
import { usePlayerBackendSelection } from '../backend/usePlayerBackendSelection';

/** The player that the current stream gets, from the settings, its pin and the choice for this session. */
export function usePlayerEngine(currentStream: PlaybackStream | null, logicalSessionRevision: number) {
  const { t } = useTranslation();
  const { playerType } = useSettings();
  const url = currentStream?.url;
  const getPlayerTypeName = useCallback(
    (type: PlayerType) =>
      t(type === 'vlplayer' ? 'settings.playerType.vlplayer' : 'settings.playerType.exoNative'),
    [t],
  );
  const pinning = usePlayerBackendPinning({
    currentStream,
    isTV,
    platformOS,
    streamKind: url ? detectStreamKind(url) : 'unknown',
    t,
  });
  const selection = usePlayerBackendSelection({
    currentStreamUrl: url,
    getPlayerTypeName,
    globalPlayerType: playerType,
    isTV,
    logicalSessionRevision,
    pinnedPlayerType: pinning.pinnedPlayerType,
    platformOS,
  });
  return { ...pinning, ...selection };
}

export type PlayerEngine = ReturnType<typeof usePlayerEngine>;
