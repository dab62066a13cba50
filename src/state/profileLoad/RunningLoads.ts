/** The one load that people wait for. */
export interface ForegroundLoad {
  readonly profileId: string;
  /** Rises with each load. */
  readonly token: number;
  readonly stop: AbortController;
}

/**
 * Who is loading what. Whatever takes a load's reason away aborts its signal: a newer load, another source, a removed
 * profile, a cleared cache, the end of the page.
 */
export class RunningLoads {
  #foreground: ForegroundLoad | undefined;
  #latestToken = 0;
  #timesAllAborted = 0;
  readonly #background = new Map<string, AbortController>();
  readonly #cancellations = new Map<string, number>();

  get timesAllAborted(): number {
    return this.#timesAllAborted;
  }

  get foregroundProfileId(): string | undefined {
    return this.#foreground?.profileId;
  }

  isLoading(profileId: string): boolean {
    return this.foregroundProfileId === profileId || this.#background.has(profileId);
  }

  beginForeground(profileId: string): ForegroundLoad {
    this.abortForeground();
    this.#latestToken += 1;
    this.#foreground = { profileId, token: this.#latestToken, stop: new AbortController() };
    return this.#foreground;
  }

  /** True when no newer load has taken over. */
  endForeground(token: number): boolean {
    if (this.#foreground?.token !== token) return false;
    this.#foreground = undefined;
    return true;
  }

  readonly isLatest = (token: number): boolean => token === this.#latestToken;

  /** `undefined` when the profile is being loaded already. */
  beginBackground(profileId: string): AbortController | undefined {
    if (this.#background.has(profileId)) return undefined;
    const stop = new AbortController();
    this.#background.set(profileId, stop);
    return stop;
  }

  endBackground(profileId: string, stop: AbortController): void {
    if (this.#background.get(profileId) === stop) this.#background.delete(profileId);
  }

  readonly abortForeground = (): void => this.#foreground?.stop.abort();

  abortBackground(profileId: string): void {
    this.#background.get(profileId)?.abort();
    this.#background.delete(profileId);
  }

  /** Rises whenever the profile's loads are aborted, also when there were none. */
  cancellationsOf(profileId: string): number {
    return this.#cancellations.get(profileId) ?? 0;
  }

  readonly abortProviderLoads = (profileIds: readonly string[]): void => {
    if (this.#foreground && profileIds.includes(this.#foreground.profileId)) this.abortForeground();
    for (const id of profileIds) {
      this.#cancellations.set(id, this.cancellationsOf(id) + 1);
      this.abortBackground(id);
    }
  };

  abortAll(): void {
    this.#timesAllAborted += 1;
    this.abortForeground();
    for (const id of [...this.#background.keys()]) this.abortBackground(id);
  }
}
