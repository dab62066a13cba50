import { useCallback, useMemo, useState } from 'react';
import { detectStreamKind } from '../../core/playerBackend/detectStreamKind';
import type { PlayerType } from '../../core/playerBackend/playerBackendTable';
import { buildPlayerEngineOptions, resolveActiveBackendSelection } from './resolveActiveBackendSelection';

interface BackendSelectionInput {
  currentStreamUrl: string | null | undefined;
  getPlayerTypeName(type: PlayerType): string;
  globalPlayerType: PlayerType;
  isTV: boolean;
  logicalSessionRevision: number;
  pinnedPlayerType: PlayerType | null;
  platformOS: string;
}

/** The player for the current stream, and those that people can change to. */
export function usePlayerBackendSelection(input: BackendSelectionInput) {
  const { currentStreamUrl, getPlayerTypeName, globalPlayerType, pinnedPlayerType } = input;
  const { isTV, platformOS, logicalSessionRevision: revision } = input;
  const playbackStreamKind = currentStreamUrl ? detectStreamKind(currentStreamUrl) : 'unknown';

  const [choice, setChoice] = useState<{ revision: number; type: PlayerType | null }>({
    revision,
    type: null,
  });
  const transientPlayerType = choice.revision === revision ? choice.type : null;
  const setTransientPlayerType = useCallback(
    (type: PlayerType | null) =>
      // One that was asked for during an earlier session must not take the place of a later one.
      setChoice((latest) => (latest.revision > revision ? latest : { revision, type })),
    [revision],
  );

  const stream = useMemo(
    () => ({ platformOS, isTV, playbackStreamKind }),
    [platformOS, isTV, playbackStreamKind],
  );
  const selection = useMemo(
    () =>
      resolveActiveBackendSelection({ ...stream, transientPlayerType, pinnedPlayerType, globalPlayerType }),
    [stream, transientPlayerType, pinnedPlayerType, globalPlayerType],
  );
  const playerEngineOptions = useMemo(
    () => buildPlayerEngineOptions({ ...stream, ...selection, getPlayerTypeName }),
    [stream, selection, getPlayerTypeName],
  );

  return {
    ...selection,
    transientPlayerType,
    setTransientPlayerType,
    playbackStreamKind,
    playerEngineOptions,
    canSwitchPlayerEngine: playerEngineOptions.length > 1,
  };
}
