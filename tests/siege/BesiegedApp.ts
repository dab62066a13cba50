import { type ChildProcess, fork, spawn } from 'node:child_process';
import { on, once } from 'node:events';
import { setTimeout as delay } from 'node:timers/promises';
import type { Answer, HouseholdData, Report, Steps } from './household';

export interface BesiegedAppOptions {
  dataDirectory: string;
  /** The built household.ts. */
  household: string;
  onReport(report: Report): void;
  /** A process has ended that nobody had killed. */
  onEnd(complaints: string): void;
}

/** A busy machine needs its time, but not for ever. */
const PATIENCE_MS = 120_000;
/** What a process says at its end may come after it. */
const LAST_WORDS_MS = 1_000;

/** One installation: the host that "npm start" runs, and in place of its page a household that never rests. */
export class BesiegedApp {
  readonly #options: BesiegedAppOptions;
  /** The host, and starts that ask it for an address. */
  readonly #hosts = new Set<ChildProcess>();
  #page: ChildProcess | null = null;
  readonly #killed = new Set<ChildProcess>();
  /** How those have ended that nobody had killed. */
  #lastWords = '';

  constructor(options: BesiegedAppOptions) {
    this.#options = options;
  }

  /** Ends when the app has read what it has stored. A host that still runs gets a new page. */
  async start(data: Omit<HouseholdData, 'address' | 'hostProcess'>): Promise<void> {
    this.#lastWords = '';
    await this.#explain('start', this.#start(data));
  }

  /** A failure tells what the processes have said that ended. */
  async #explain<T>(name: string, work: Promise<T>): Promise<T> {
    const { size: kills } = this.#killed;
    return work.catch(async (error) => {
      if (this.#killed.size === kills) await delay(LAST_WORDS_MS);
      throw new Error(`${name}: ${error} ${this.#lastWords}`);
    });
  }

  async #start(data: Omit<HouseholdData, 'address' | 'hostProcess'>): Promise<void> {
    const { household, onReport } = this.#options;
    const address = await this.#openAddress();
    const [host] = this.#hosts;
    if (!host) throw new Error('The app was killed before it had started');
    const page = fork(household, [JSON.stringify({ ...data, address, hostProcess: host.pid })], {
      stdio: ['ignore', 'ignore', 'pipe', 'ipc'],
    });
    this.#page = page;
    this.#watch(page);
    page.on('message', (message: Answer | Report) => {
      if ('kind' in message) onReport(message);
    });
    await hearAnswer(page);
  }

  /** Has the household do something, and gives what comes of it. */
  async ask<Name extends keyof Steps>(
    step: Name,
    ...args: Parameters<Steps[Name]>
  ): Promise<Awaited<ReturnType<Steps[Name]>>> {
    if (!this.#page) throw new Error('Nobody is at home');
    const answer = hearAnswer(this.#page);
    this.#page.send({ step, args });
    return (await this.#explain(step, answer)) as Awaited<ReturnType<Steps[Name]>>;
  }

  /** There is no time for a farewell. A page without its host ends, too. */
  async kill(what: 'host' | 'page'): Promise<void> {
    const page = this.#page ? [this.#page] : [];
    const victims = what === 'host' ? [...this.#hosts] : page;
    const ends = new Set([...victims, ...page]);
    this.#page = null;
    for (const child of ends) this.#killed.add(child);
    for (const child of victims) {
      // No start that is under way may take it for alive.
      this.#hosts.delete(child);
      child.kill('SIGKILL');
    }
    await Promise.all(Array.from(ends, hasEnded));
  }

  /** Each start shows an address that lets one page in, also where the app runs already. */
  async #openAddress(): Promise<string> {
    const args = ['host/start.mjs', '--no-open', '--port', '0', '--data', this.#options.dataDirectory];
    const start = spawn(process.execPath, args, { stdio: ['ignore', 'pipe', 'pipe'] });
    if (this.#hosts.size === 0) this.#watch(start);
    this.#hosts.add(start);
    start.once('exit', () => this.#hosts.delete(start));
    const signal = AbortSignal.timeout(PATIENCE_MS);
    for await (const [text] of on(start.stdout, 'data', { signal, close: ['end'] })) {
      const [address] = /http:\S+/.exec(String(text)) ?? [];
      if (address) return address;
    }
    throw new Error('The app does not start');
  }

  #watch(child: ChildProcess): void {
    let complaints = '';
    child.stderr?.on('data', (text) => {
      complaints = `${complaints}${text}`.slice(-2_000);
    });
    child.once('close', (code, signal) => {
      if (this.#killed.has(child)) return;
      const end = `${child === this.#page ? 'page' : 'host'} (${signal ?? code}): ${complaints}`;
      this.#lastWords += end;
      this.#options.onEnd(end);
    });
  }
}

async function hasEnded(child: ChildProcess): Promise<void> {
  if (child.exitCode !== null || child.signalCode !== null) return;
  // What it has said before its end still arrives after it.
  await Promise.all([once(child, 'exit'), child.connected && once(child, 'disconnect')]);
}

async function hearAnswer(page: ChildProcess): Promise<unknown> {
  const signal = AbortSignal.timeout(PATIENCE_MS);
  for await (const [message] of on(page, 'message', { signal, close: ['exit'] })) {
    if ('failure' in message) throw new Error(message.failure);
    if ('answer' in message) return message.answer;
  }
  throw new Error('The app has ended');
}
