import { createLiveZapGate, type LiveZapGate } from './createLiveZapGate';

export interface LiveZapSourceOptions<Channel> {
  /** Told at once, however fast the keys come. */
  onLogicalTarget(channel: Channel): void;
  /** Plays it; false when that may not be now. */
  onSourceReplacement(channel: Channel): boolean;
  gate?: LiveZapGate;
}

/** Opens one channel at a time. Whatever is passed by on the way to the last one is never opened. */
export class LiveZapSource<Channel extends { id: string }> {
  readonly #options: LiveZapSourceOptions<Channel>;
  readonly #gate: LiveZapGate;
  #wanted: Channel | null = null;
  /** Being opened: its first picture is not there yet. */
  #opening: Channel | null = null;

  constructor(options: LiveZapSourceOptions<Channel>) {
    this.#options = options;
    this.#gate = options.gate ?? createLiveZapGate();
  }

  request(channel: Channel): void {
    this.#wanted = channel;
    this.#options.onLogicalTarget(channel);
    if (!this.#opening) this.#gate.request(this.#replace);
  }

  /** The first picture of a stream is there. */
  confirm(channelId: string): boolean {
    if (this.#opening?.id !== channelId) return false;
    this.#opening = null;
    if (this.#wanted?.id === channelId) this.#wanted = null;
    if (this.#wanted) this.#gate.request(this.#replace);
    return true;
  }

  reset(): void {
    this.#wanted = null;
    this.#opening = null;
    this.#gate.dispose();
  }

  readonly #replace = (): boolean => {
    const channel = this.#wanted;
    if (this.#opening || !channel) return false;
    this.#wanted = null;
    this.#opening = channel;
    if (this.#options.onSourceReplacement(channel)) return true;
    this.#opening = null;
    return false;
  };
}
