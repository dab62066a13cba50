import { type ChildProcess, spawn } from 'node:child_process';
import { createHash } from 'node:crypto';
import { existsSync, rmSync } from 'node:fs';
import { mkdir, mkdtemp, rename, rm, writeFile } from 'node:fs/promises';
import { extname, join, resolve } from 'node:path';
import { keepOnceDone } from './keepOnceDone';

/** How a media file is made: data alone, so that the same recipe is found again by any later run. */
export interface Recipe {
  /** Files that ffmpeg reads, by name. */
  inputs: Record<string, string | Uint8Array>;
  arguments: readonly string[];
  /** The file that ffmpeg writes. */
  output: string;
}

/** More at a time would only make each wait longer: the encoders use several cores. */
const AT_A_TIME = 4;

const folder = resolve('build', 'streams');
const running = new Set<ChildProcess>();
const unfinished = new Set<string>();
const queue: (() => void)[] = [];
let busy = 0;

process.once('exit', () => {
  for (const child of running) child.kill('SIGKILL');
  for (const path of unfinished) rmSync(path, { recursive: true, force: true });
});

/** Gives the path of the file, which is made when it is asked for the first time and kept for all later runs. */
export const mediaFile = (recipe: () => Recipe): (() => Promise<string>) =>
  keepOnceDone(() => makeMedia(recipe()));

async function makeMedia(recipe: Recipe): Promise<string> {
  const target = join(folder, nameOf(recipe));
  if (existsSync(target)) return target;
  await mkdir(folder, { recursive: true });
  const workshop = await mkdtemp(join(folder, 'unfinished-'));
  unfinished.add(workshop);
  await waitForPlace();
  try {
    // Another run has made it meanwhile.
    if (existsSync(target)) return target;
    for (const [name, content] of Object.entries(recipe.inputs))
      await writeFile(join(workshop, name), content);
    await runFfmpeg(recipe.arguments, workshop);
    // In one step: runs side by side may make the same file.
    await rename(join(workshop, recipe.output), target);
    return target;
  } finally {
    await rm(workshop, { recursive: true, force: true });
    unfinished.delete(workshop);
    leavePlace();
  }
}

function nameOf({ inputs, arguments: args, output }: Recipe): string {
  const hash = createHash('sha256').update(JSON.stringify([args, output]));
  for (const [name, content] of Object.entries(inputs)) hash.update(name).update(content);
  return hash.digest('hex').slice(0, 24) + extname(output);
}

async function waitForPlace(): Promise<void> {
  if (busy < AT_A_TIME) busy += 1;
  else await new Promise<void>((resolve) => queue.push(resolve));
}

function leavePlace(): void {
  const next = queue.shift();
  if (next) next();
  else busy -= 1;
}

function runFfmpeg(args: readonly string[], cwd: string, hasCrashed = false): Promise<void> {
  return new Promise((resolve, reject) => {
    const child = spawn('ffmpeg', ['-hide_banner', '-nostdin', '-loglevel', 'error', '-y', ...args], {
      cwd,
      stdio: ['ignore', 'ignore', 'pipe'],
    });
    running.add(child);
    let complaint = '';
    child.stderr.setEncoding('utf8').on('data', (text) => {
      complaint += text;
    });
    child.once('error', (error) => {
      running.delete(child);
      reject(new Error(`The streams to try need ffmpeg: ${error.message}`));
    });
    child.once('close', (code, signal) => {
      running.delete(child);
      if (code === 0) resolve();
      // Its HEVC encoder crashes once in thousands of files, and makes the same one when asked again.
      else if (signal === 'SIGSEGV' && !hasCrashed) resolve(runFfmpeg(args, cwd, true));
      else reject(new Error(`ffmpeg ended with ${code ?? signal}: ${complaint}`));
    });
  });
}
