/*
 * Turns the choices of session, item and setting into the player that plays, and builds the list
 * that people choose from. The strongest choice becomes the preferred type. Platform, device and
 * kind of stream then decide which player takes effect, and that can be another one. The list puts
 * its types through the same derivation to find those that lead to the player in effect.
 */
import {
  deriveEffectivePlayerCapabilities,
  type EffectivePlayerCapabilities,
  getSwitchablePlayerTypesForStream,
} from '../../core/playerBackend/playerBackendSelection';
import type { PlayerType, StreamKind } from '../../core/playerBackend/playerBackendTable';

/** Who may choose the player, the strongest first. */
export interface PlayerTypeChoices {
  /** For this session of playing alone. */
  transientPlayerType: PlayerType | null;
  /** For this item. */
  pinnedPlayerType: PlayerType | null;
  /** The setting. */
  globalPlayerType: PlayerType;
}

export interface PlayedStream {
  platformOS: string;
  isTV: boolean;
  playbackStreamKind: StreamKind;
}

export interface ActiveBackendSelection {
  activePreferredPlayerType: PlayerType;
  effectiveCapabilities: EffectivePlayerCapabilities;
  effectivePlayer: PlayerType;
}

export interface PlayerEngineOption {
  id: PlayerType;
  label: string;
  secondaryLabel: string;
  selected: boolean;
}

export function resolveActivePlayerType(choices: PlayerTypeChoices): PlayerType {
  // Null passes the question on to the next weaker choice; the setting has a value at all times.
  return choices.transientPlayerType ?? choices.pinnedPlayerType ?? choices.globalPlayerType;
}

/**
 * The transient type that lets a player chosen from the list play. The choice becomes the setting, and a pin would
 * win over that.
 */
export function transientTypeForChosenEngine(
  chosenType: PlayerType,
  pinnedPlayerType: PlayerType | null,
): PlayerType | null {
  // With a pin to `vlplayer`, choosing `native` gives `native`. Choosing `vlplayer` gives null, as
  // the pin already leads there.
  return pinnedPlayerType && pinnedPlayerType !== chosenType ? chosenType : null;
}

export function resolveActiveBackendSelection(
  input: PlayerTypeChoices & PlayedStream,
): ActiveBackendSelection {
  const activePreferredPlayerType = resolveActivePlayerType(input);
  // `allowInternalPlayer` looks at the transient type and not at the winning one, so a pin or
  // setting of `native` does not open the system player of an iPhone.
  const effectiveCapabilities = deriveEffectivePlayerCapabilities({
    platformOS: input.platformOS,
    isTV: input.isTV,
    streamKind: input.playbackStreamKind,
    preferredPlayer: activePreferredPlayerType,
    allowInternalPlayer: input.transientPlayerType === 'native',
  });
  return {
    activePreferredPlayerType,
    effectiveCapabilities,
    effectivePlayer: effectiveCapabilities.effectivePlayer,
  };
}

export function buildPlayerEngineOptions(
  input: PlayedStream &
    Pick<ActiveBackendSelection, 'activePreferredPlayerType' | 'effectiveCapabilities'> & {
      getPlayerTypeName(type: PlayerType): string;
    },
): PlayerEngineOption[] {
  const { platformOS, isTV, playbackStreamKind: streamKind } = input;
  const playerFor = (preferredPlayer: PlayerType) =>
    deriveEffectivePlayerCapabilities({ platformOS, isTV, streamKind, preferredPlayer }).effectivePlayer;
  // The second test marks the player in effect where the preferred type is not listed: on iOS with
  // the setting `native`, the list holds `vlplayer` alone, and it is marked.
  return getSwitchablePlayerTypesForStream(platformOS, isTV, streamKind).map((type) => ({
    id: type,
    label: input.getPlayerTypeName(type),
    secondaryLabel: '',
    selected:
      type === input.activePreferredPlayerType ||
      playerFor(type) === input.effectiveCapabilities.effectivePlayer,
  }));
}
