import { createLiveZapGate, type LiveZapGate } from './createLiveZapGate';

export interface LiveZapSourceOptions<Channel> {
  /** Told at once, however fast the keys come. */
  onLogicalTarget(channel: Channel): void;
  /** Plays it; false when that may not be now. */
  onSourceReplacement(channel: Channel): boolean;
  gate?: LiveZapGate;
}

/** Opens one channel at a time. Whatever is passed by on the way to the last one is never opened. */
export function createLiveZapSourceCoordinator<Channel extends { id: string }>({
  onLogicalTarget,
  onSourceReplacement,
  gate = createLiveZapGate(),
}: LiveZapSourceOptions<Channel>) {
  let wanted: Channel | null = null;
  /** Its first picture is not there yet. */
  let opening: Channel | null = null;

  const replace = (): boolean => {
    if (opening || !wanted) return false;
    opening = wanted;
    wanted = null;
    if (onSourceReplacement(opening)) return true;
    opening = null;
    return false;
  };
  return {
    request(channel: Channel): void {
      wanted = channel;
      onLogicalTarget(channel);
      if (!opening) gate.request(replace);
    },
    /** The first picture of a stream is there. */
    confirm(channelId: string): boolean {
      if (opening?.id !== channelId) return false;
      opening = null;
      if (wanted?.id === channelId) wanted = null;
      if (wanted) gate.request(replace);
      return true;
    },
    /** Gives back the channel that somebody is still on the way to. */
    reset(): Channel | null {
      const left = wanted;
      wanted = null;
      opening = null;
      gate.dispose();
      return left;
    },
  };
}
