import {
  type RefObject,
  type SetStateAction,
  useEffect,
  useEffectEvent,
  useLayoutEffect,
  useRef,
  useState,
} from 'react';
import { clock } from '../../native/clock';
import { useNewest } from '../../tv/useNewest';
import type { PlaybackProgress } from '../media/PlaybackProgress';

const REQUEST_LIFETIME_MS = 500;

/** All times are milliseconds from the start of the stream. */
export interface PlaybackSeekInput {
  canSeek: boolean;
  currentTimeRef: RefObject<number>;
  /** 0 while unknown. */
  playbackDuration: number;
  /** A chosen place that nobody confirms is taken after this time. */
  pendingSeekAutoCommitMs: number;
  pendingSeekTime: number | undefined;
  seekTime: number | undefined;
  setPendingSeekTime(position: number | undefined): void;
  setPlaybackProgress(next: SetStateAction<PlaybackProgress>): void;
  setSeekTime(position: number | undefined): void;
  onActivity(): void;
  /** True: another device has taken the seek. */
  onCommitSeek?(position: number): boolean;
}

/** An unknown duration bounds nothing. */
export function resolveClampedSeekTime(position: number, delta: number, duration: number): number {
  const wanted = Math.max(0, position + delta);
  return duration > 0 && Number.isFinite(duration) ? Math.min(wanted, duration) : wanted;
}

/** Lets people choose a place before the surface is sent there: a run of steps or a drag is one seek. */
export function usePlaybackSeek(input: PlaybackSeekInput) {
  const { pendingSeekTime, seekTime } = input;
  const newest = useNewest(input);
  /** Steps that come faster than the screen is drawn still add up. */
  const pending = useRef(pendingSeekTime);
  useLayoutEffect(() => {
    pending.current = pendingSeekTime;
  }, [pendingSeekTime]);

  const [operations] = useState(() => {
    const choose = (position: number | undefined) => {
      pending.current = position;
      newest.current.setPendingSeekTime(position);
    };
    const show = (currentTime: number) =>
      newest.current.setPlaybackProgress((progress) => ({ ...progress, currentTime }));
    const send = (position: number) => {
      const { currentTimeRef, onCommitSeek, setSeekTime } = newest.current;
      currentTimeRef.current = position;
      if (onCommitSeek?.(position) !== true) setSeekTime(position);
      choose(undefined);
    };
    return {
      queueSeekDelta(delta: number): void {
        const { canSeek, currentTimeRef, playbackDuration, onActivity } = newest.current;
        if (!canSeek) return;
        const from = pending.current ?? currentTimeRef.current;
        const position = resolveClampedSeekTime(from, delta, playbackDuration);
        choose(position);
        show(position);
        onActivity();
      },
      /** False when there was nothing to confirm. */
      commitPendingSeek(): boolean {
        if (pending.current === undefined) return false;
        send(pending.current);
        return true;
      },
      cancelPendingSeek(): boolean {
        if (pending.current === undefined) return false;
        choose(undefined);
        show(newest.current.currentTimeRef.current);
        return true;
      },
      /** `commit`: the finger has left the bar. */
      seekToProgressRatio(ratio: number, commit: boolean): void {
        const { canSeek, playbackDuration: duration, onActivity } = newest.current;
        if (!canSeek || !(duration > 0) || !Number.isFinite(duration)) return;
        const position = duration * Math.min(1, Math.max(0, ratio));
        show(position);
        if (commit) send(position);
        else choose(position);
        onActivity();
      },
    };
  });

  const commitAlone = useEffectEvent(() => {
    operations.commitPendingSeek();
    input.onActivity();
  });
  const { pendingSeekAutoCommitMs } = input;
  useEffect(() => {
    if (pendingSeekTime !== undefined) return clock.setTimer(() => commitAlone(), pendingSeekAutoCommitMs);
  }, [pendingSeekTime, pendingSeekAutoCommitMs]);
  const forgetRequest = useEffectEvent(() => input.setSeekTime(undefined));
  useEffect(() => {
    if (seekTime !== undefined) return clock.setTimer(() => forgetRequest(), REQUEST_LIFETIME_MS);
  }, [seekTime]);
  return operations;
}
