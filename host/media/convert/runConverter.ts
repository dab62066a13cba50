import { spawn } from 'node:child_process';
import type { Readable } from 'node:stream';
import { TEXT_OUTPUT } from './planConversion';

export interface ConverterRun {
  program: string;
  arguments: readonly string[];
  environment?: Readonly<Record<string, string>>;
  /** Goes into its standard input. */
  input?: Readable;
  /** Kills it at once. */
  signal: AbortSignal;
  /** Gets what it says of its input, before anything is written. Whoever throws ends it. */
  onInput?(report: string): Promise<void>;
  /** Gets what it writes, and holds it up until it has been taken. */
  onMedia(bytes: Buffer): Promise<void>;
  onText(bytes: Buffer): Promise<void>;
}

export interface ConverterEnd {
  /** It has read and written everything. */
  isWhole: boolean;
  hasWritten: boolean;
}

/** What the converter says last where its source has broken off. It then ends as if that were all. */
const BROKEN_OFF = /: Input\/output error/;
const MOST_WORDS = 64 * 1024;
const INPUT_IS_OPEN = '\nStream mapping:';
/**
 * Each picture takes megabytes, which Linux hands out in small pages, one by one. To memory that grows in large steps it
 * gives large ones, and the first picture comes sooner. Only glibc reads this.
 */
const LARGE_PAGES = { GLIBC_TUNABLES: 'glibc.malloc.hugetlb=1:glibc.malloc.top_pad=16777216' };

/** One process, which ends with its conversion whatever happens. Rejects when the signal or its input has ended it. */
export async function runConverter(run: ConverterRun): Promise<ConverterEnd> {
  const { input, signal } = run;
  if (signal.aborted) input?.destroy();
  signal.throwIfAborted();
  const child = spawn(run.program, run.arguments, {
    stdio: [input ? 'pipe' : 'ignore', 'pipe', 'pipe', 'pipe'],
    env: { ...LARGE_PAGES, ...process.env, ...run.environment },
    windowsHide: true,
  });
  const kill = () => void child.kill('SIGKILL');
  signal.addEventListener('abort', kill);
  // Each of its pipes may break when it dies, in any order.
  for (const pipe of child.stdio) pipe?.on('error', () => {});
  let loss: Error | null = null;
  if (input) {
    input.once('error', (error) => {
      loss = error;
      kill();
    });
    input.pipe(child.stdin!);
  }
  let words = '';
  const isWanted = new Promise<void>((resolve) => {
    child.stderr?.setEncoding('utf8').on('data', (text) => {
      words = (words + text).slice(-MOST_WORDS);
      if (words.includes(INPUT_IS_OPEN)) resolve();
    });
  })
    .then(() => run.onInput?.(words))
    .then(
      () => true,
      () => {
        kill();
        return false;
      },
    );
  let hasWritten = false;
  const ended = new Promise<number | null>((resolve, reject) => {
    child.once('close', resolve).once('error', reject);
  });
  ended.catch(() => {});
  try {
    await Promise.all([
      passOn(child.stdout!, async (bytes) => {
        // It may have written before anybody could end it.
        if (!(await isWanted)) return;
        hasWritten = true;
        await run.onMedia(bytes);
      }),
      passOn(child.stdio[TEXT_OUTPUT] as Readable, run.onText),
    ]);
    const code = await ended;
    signal.throwIfAborted();
    if (loss) throw loss;
    return { isWhole: code === 0 && !BROKEN_OFF.test(words), hasWritten };
  } finally {
    kill();
    signal.removeEventListener('abort', kill);
    input?.destroy();
    // The provider may allow no other connection as long as it lives.
    await ended.catch(() => {});
  }
}

async function passOn(pipe: Readable, take: (bytes: Buffer) => Promise<void>): Promise<void> {
  for await (const bytes of pipe) await take(bytes);
}
