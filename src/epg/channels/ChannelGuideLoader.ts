import { getProviderProfileSourceSignature } from '../../core/profiles/providerSourceSignature';
import type { ProviderProfile } from '../../core/providerProfile';
import type { EpgProgram, EpgRecord } from '../../library/epgTypes';
import type { LibraryChannel } from '../../library/libraryTypes';
import { clock } from '../../native/clock';
import type { ArchiveSpan } from '../archive/archiveSpan';
import { isArchiveEpgWindowCovered } from '../archive/isArchiveEpgWindowCovered';
import { storedEpgKeys } from '../storedEpgKeys';
import { awaitGuides } from './awaitedGuides';
import type { ChannelPrograms } from './ChannelPrograms';
import { QuestionLine } from './QuestionLine';

export interface ChannelAnswer {
  programmes: readonly EpgProgram[];
  /** Where it was only the beginning: asks for all, once the other channels have had their turn. */
  askForAll?(): Promise<readonly EpgProgram[]>;
}

export interface ChannelQuestion {
  profile: ProviderProfile;
  channel: LibraryChannel;
  /** All that the provider tells of is kept for this time. */
  kept: ArchiveSpan;
  signal: AbortSignal;
}

export interface RestAfterFailure {
  restMs: number;
  /** What refuses one channel may refuse all. */
  isOfAll: boolean;
  /** After this time it is asked for again, for those who still look at it; without it, never. */
  againMs?: number;
}

/** How one kind of provider tells the programmes of a single channel. */
export interface ChannelFetch {
  questionsAtOnce: number;
  /** What names the channel at its server; nothing where that cannot be asked. */
  idOf(profile: ProviderProfile, channel: LibraryChannel): string | undefined;
  /** The part of the window that the provider tells of. */
  partOf(channel: LibraryChannel, window: ArchiveSpan, nowMs: number): ArchiveSpan | null;
  keptOf(channel: LibraryChannel, nowMs: number): ArchiveSpan;
  ask(question: ChannelQuestion): Promise<ChannelAnswer>;
  /** How long a channel is left alone after an answer; so many in a row had gaps. */
  restAfterAnswer(gaps: number): number;
  /**
   * The same after so many failures in a row. `waitedMs` is the `againMs` after the one before, where people have stayed for it;
   * 0 where they have just come.
   */
  restAfterFailure(error: unknown, failures: number, waitedMs: number): RestAfterFailure;
  /** Whether it tells what is on now. */
  tellsPresent: boolean;
  /** Whether a channel with gaps is asked for again as long as somebody looks at it. */
  fillsGaps: boolean;
}

/** Who looks at some channels. */
export interface Onlooker {
  /** Fires when he has left them: what was only passed is not asked for. */
  signal?: AbortSignal;
  /** How many rows a channel is away from what he sees at the moment: the nearest one is asked for first. */
  rowsAway?(channel: LibraryChannel): number;
}

interface Question {
  profileId: string;
  stop: AbortController;
  /** Whether it has brought anything. */
  done: Promise<boolean>;
  /** How far away it is for each who waits. */
  distances: (() => number)[];
}

interface Rest {
  profileId: string;
  sinceMs: number;
  untilMs: number;
  /** When to ask again for those who have stayed; 0 for never. */
  againAtMs: number;
  failures: number;
  isAnswered: boolean;
}

/** A question that comes so soon after its time is the one that people have stayed for. */
const PUNCTUAL_MS = 60_000;
/** What is on now is read together with other news. */
const SHOWN_AFTER_MS = 2_000;

/**
 * Asks providers for the programmes of those channels that somebody looks at: each once, in turn, and again after a rest.
 * What it was told is stored beside the guide.
 */
export class ChannelGuideLoader {
  readonly #fetch: ChannelFetch;
  readonly #isProfileCurrent: (profile: ProviderProfile) => boolean;
  readonly #channelPrograms: ChannelPrograms;
  readonly #onGrowth: () => void;
  readonly #questions = new Map<string, Question>();
  /** Of channels, and by the id of a profile of all that it has. */
  readonly #rests = new Map<string, Rest>();
  readonly #lines = new Map<string, QuestionLine>();

  constructor(
    fetch: ChannelFetch,
    isProfileCurrent: (profile: ProviderProfile) => boolean,
    channelPrograms: ChannelPrograms,
    onGrowth = () => {},
  ) {
    this.#fetch = fetch;
    this.#isProfileCurrent = isProfileCurrent;
    this.#channelPrograms = channelPrograms;
    this.#onGrowth = onGrowth;
  }

  /** Completes when all that `records` lack of the channels has come, or never will for now. */
  async load(
    profile: ProviderProfile,
    channels: readonly LibraryChannel[],
    window: ArchiveSpan,
    records: EpgRecord,
    onlooker: Onlooker = {},
  ): Promise<void> {
    if (!this.#isProfileCurrent(profile)) return;
    const asked = channels.map((channel) => {
      const missing = this.#findGap(profile, channel, window, records);
      return missing && this.#ask(profile, channel, missing, onlooker);
    });
    const hasGrown = (await Promise.all(asked)).includes(true);
    if (hasGrown && this.#isProfileCurrent(profile)) this.#onGrowth();
  }

  /** When to ask again for what `records` lack; never, most of the time. */
  nextAskAt(
    profile: ProviderProfile,
    channels: readonly LibraryChannel[],
    window: ArchiveSpan,
    records: EpgRecord,
  ): number {
    const times = channels.flatMap((channel) => {
      const missing = this.#findGap(profile, channel, window, records);
      const rests = missing ? [profile.id, missing.key].flatMap((key) => this.#restOf(key) ?? []) : [];
      const agains = rests.map(({ againAtMs }) => againAtMs);
      return agains.length === 0 || agains.includes(0) ? [] : Math.max(...agains);
    });
    return Math.min(...times, Number.POSITIVE_INFINITY);
  }

  /** Stops and forgets what belongs to a profile, or to all. */
  clear(profileId?: string): void {
    const isCleared = (each: { profileId: string }) =>
      profileId === undefined || each.profileId === profileId;
    for (const [key, question] of this.#questions) {
      if (!isCleared(question)) continue;
      this.#questions.delete(key);
      question.stop.abort();
    }
    for (const [key, rest] of this.#rests) if (isCleared(rest)) this.#rests.delete(key);
  }

  /** For a profile whose guide was replaced, with all that was told of its channels. Those that failed keep their rest. */
  forgetAnswers(profileId: string): void {
    for (const [key, rest] of this.#rests)
      if (rest.profileId === profileId && rest.isAnswered) this.#rests.delete(key);
  }

  #findGap(profile: ProviderProfile, channel: LibraryChannel, window: ArchiveSpan, records: EpgRecord) {
    const id = this.#fetch.idOf(profile, channel);
    const part = this.#fetch.partOf(channel, window, clock.now());
    if (!id || !part) return undefined;
    const known = storedEpgKeys(channel).flatMap((key) => records[key] ?? []);
    if (isArchiveEpgWindowCovered(known, part.fromMs, part.toMs)) return undefined;
    return { key: [profile.id, getProviderProfileSourceSignature(profile), id].join('\0'), part };
  }

  /** A clock that was put back must not keep a channel away for long. */
  #restOf(key: string): Rest | undefined {
    const rest = this.#rests.get(key);
    const now = clock.now();
    return rest && rest.sinceMs <= now && now < rest.untilMs ? rest : undefined;
  }

  #rest(
    key: string,
    rest: Pick<Rest, 'profileId' | 'failures' | 'isAnswered'>,
    { restMs, againMs }: Pick<RestAfterFailure, 'restMs' | 'againMs'>,
  ): void {
    const now = clock.now();
    const againAtMs = againMs === undefined ? 0 : now + againMs;
    this.#rests.set(key, { ...rest, sinceMs: now, untilMs: now + restMs, againAtMs });
  }

  #ask(
    profile: ProviderProfile,
    channel: LibraryChannel,
    missing: { key: string; part: ArchiveSpan },
    { signal, rowsAway }: Onlooker,
  ): Promise<boolean> | undefined {
    const { key } = missing;
    const running = this.#questions.get(key);
    const distance = () => (signal?.aborted ? Number.POSITIVE_INFINITY : (rowsAway?.(channel) ?? 0));
    if (running) {
      running.distances.push(distance);
      // Whoever asked first tells the news.
      return running.done.then(() => false);
    }
    if (this.#restOf(profile.id) || this.#restOf(key)) return undefined;
    const stop = new AbortController();
    const distances = [distance];
    const shortestDistance = () => {
      const mayAsk = !stop.signal.aborted && this.#isProfileCurrent(profile) && !this.#restOf(profile.id);
      return mayAsk ? Math.min(...distances.map((each) => each())) : Number.POSITIVE_INFINITY;
    };
    const kept = this.#fetch.keptOf(channel, clock.now());
    const question = { profile, channel, kept, signal: stop.signal };
    const done = this.#askAndStore(question, missing, shortestDistance).finally(() => {
      if (this.#questions.get(key)?.stop === stop) this.#questions.delete(key);
    });
    this.#questions.set(key, { profileId: profile.id, stop, done, distances });
    if (this.#fetch.tellsPresent) {
      const stopWaiting = awaitGuides([channel.id]);
      void done.then((hasGrown) => (hasGrown ? clock.setTimer(stopWaiting, SHOWN_AFTER_MS) : stopWaiting()));
    }
    return done;
  }

  async #askAndStore(
    question: ChannelQuestion,
    { key, part }: { key: string; part: ArchiveSpan },
    distance: () => number,
  ): Promise<boolean> {
    const { profile, channel, kept, signal } = question;
    const shouldContinue = () => !signal.aborted && this.#isProfileCurrent(profile);
    const last = this.#rests.get(key);
    const failures = (last?.failures ?? 0) + 1;
    const delayMs = clock.now() - (last?.againAtMs ?? 0);
    const waitedMs = last && delayMs >= 0 && delayMs < PUNCTUAL_MS ? last.againAtMs - last.sinceMs : 0;
    const line = this.#lineOf(profile);
    let hasGrown = false;
    const keep = async (programs: readonly EpgProgram[]) => {
      if (programs.length === 0 || !shouldContinue()) return;
      const told = { profileId: profile.id, channelKeys: storedEpgKeys(channel), programs };
      const span = { startMs: kept.fromMs, endMs: kept.toMs };
      await this.#channelPrograms.add({ ...told, ...span, shouldContinue });
      hasGrown = true;
    };
    try {
      const answer = await line.ask(distance, () => this.#fetch.ask(question));
      if (!answer) return false;
      let all: readonly EpgProgram[] | undefined = answer.programmes;
      await keep(all);
      if (answer.askForAll) {
        all = await line.ask(distance, answer.askForAll);
        // Whoever comes back to the channel asks anew.
        if (!all) return hasGrown;
        await keep(all);
      }
      if (!shouldContinue()) return false;
      const { fillsGaps } = this.#fetch;
      const gaps = fillsGaps && !isArchiveEpgWindowCovered(all, part.fromMs, part.toMs) ? failures : 0;
      const restMs = this.#fetch.restAfterAnswer(gaps);
      const rest = { profileId: profile.id, failures: gaps, isAnswered: true };
      this.#rest(key, rest, { restMs, againMs: fillsGaps ? restMs : undefined });
    } catch (error) {
      if (!shouldContinue()) return false;
      const pause = this.#fetch.restAfterFailure(error, failures, waitedMs);
      const rest = { profileId: profile.id, failures, isAnswered: false };
      this.#rest(key, rest, pause);
      if (pause.isOfAll) this.#rest(profile.id, rest, pause);
    }
    return hasGrown;
  }

  #lineOf({ id }: ProviderProfile): QuestionLine {
    const line = this.#lines.get(id) ?? new QuestionLine(this.#fetch.questionsAtOnce);
    this.#lines.set(id, line);
    return line;
  }
}
