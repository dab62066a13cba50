import { useTranslation } from 'react-i18next';
import { isTV, platformOS } from '../../core/device/runtimePlatform';
import { deriveEffectivePlayerCapabilities } from '../../core/playerBackend/playerBackendSelection';
import type { PlayerType } from '../../core/playerBackend/playerBackendTable';
import { useSettings } from '../../core/settings/SettingsProvider';
import { useIPTVPlayback } from '../../state';
import { transientTypeForChosenEngine } from '../backend/resolveActiveBackendSelection';
import type { PlaybackState } from './usePlaybackState';
import type { PlayerEngine } from './usePlayerEngine';

interface EngineSwitchInput {
  state: PlaybackState;
  engine: PlayerEngine;
  closeTrackPanel(): void;
  resetTrackState(): void;
  /** Of the reconnect policy. */
  resetForNewStream(): void;
  showOverlayWithActivity(): void;
  showPlayerNotice(text: string): void;
}

/** Starts the stream again on another player. The new surface goes on where the old one was. */
export function useEngineSwitch(input: EngineSwitchInput) {
  const { state, engine, showOverlayWithActivity } = input;
  const { t } = useTranslation();
  const { setPlayerType } = useSettings();
  const { getPlaybackSessionGeneration } = useIPTVPlayback();

  function forgetSurface(): void {
    input.resetTrackState();
    state.setVideoMetadata(null);
    state.setPlaybackErrorMessage(null);
    input.resetForNewStream();
  }

  function restartWithTransientPlayerType(type: PlayerType | null): void {
    forgetSurface();
    state.videoPlayerRef.current?.stop();
    engine.setTransientPlayerType(type);
    state.restartSurface();
    state.setPlaybackSurfaceActive(true);
  }

  async function selectEngine(type: PlayerType): Promise<void> {
    const { effectivePlayer } = deriveEffectivePlayerCapabilities({
      platformOS,
      isTV,
      preferredPlayer: type,
      streamKind: engine.playbackStreamKind,
    });
    const isPlaying = type === engine.activePreferredPlayerType && effectivePlayer === engine.effectivePlayer;
    const isSwitching = state.playerEngineSwitchInProgressRef;
    if (!isPlaying && isSwitching.current) return;
    input.closeTrackPanel();
    showOverlayWithActivity();
    if (isPlaying) return;

    const generation = getPlaybackSessionGeneration();
    isSwitching.current = true;
    forgetSurface();
    state.setPlaybackSurfaceActive(false);
    // One connection is all that some providers give: the old player has to be gone first.
    await state.videoPlayerRef.current?.stopAsync();
    isSwitching.current = false;
    state.setPlaybackSurfaceActive(true);
    // Another stream has begun meanwhile, with its own player.
    if (generation !== getPlaybackSessionGeneration()) return;
    engine.setTransientPlayerType(transientTypeForChosenEngine(type, engine.pinnedPlayerType));
    setPlayerType(type);
    state.restartSurface();
  }

  function toggleBackendPin(): void {
    const type = engine.togglePlayerBackendPin();
    if (type === undefined) return;
    restartWithTransientPlayerType(type);
    input.showPlayerNotice(t(type ? 'player.vlplayerPinned' : 'player.vlplayerUnpinned'));
    showOverlayWithActivity();
  }

  return { selectEngine, toggleBackendPin, restartWithTransientPlayerType };
}
