import { fork } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { bundleForNode } from '../../host/bundleForNode.mjs';
import type { Misbehaviour } from '../provider/misbehaviour';
import { chance, pick } from '../provider/random';
import { startProviderServer } from '../provider/startProviderServer';
import type { HouseholdData } from './household';
import type { Report } from './Possession';

export interface Siege {
  /** Decides on the offers, the faults of the provider and the moments of the kills. */
  seed: number;
  kills: number;
  /** Hears of each life of the app. */
  onLife?(life: number, lost: readonly string[]): void;
}

const START_MS = 30_000;
const LONGEST_LIFE_MS = 4_000;

/** What providers do to the lists that they are asked for. */
const FAULTS: readonly Omit<Misbehaviour, 'match'>[] = [
  {},
  {},
  { hangUp: true },
  { silent: true },
  { delayMs: 400 },
  { status: 503 },
  { status: 200, body: '{"error": "Too many requests"}' },
  { status: 200, body: '<html>Bad gateway</html>' },
  { truncateAfter: 20_000 },
  { breakAfter: 20_000 },
  { padTo: 3_000_000 },
];
const LISTS = ['get_live_streams', 'get_vod_streams', 'get_series', 'get_live_categories', 'player_api'];

/** Kills the app again and again while its provider misbehaves. Gives what people have lost, which is nothing. */
export async function besiege({ seed, kills, onLife }: Siege): Promise<string[]> {
  const folder = mkdtempSync(join(tmpdir(), 'velmora-siege-'));
  const built = resolve('build/run', `siege-${process.pid}`);
  await bundleForNode({ household: resolve('tests/siege/household.ts') }, built);
  const provider = await startProviderServer();
  const expected = new Map<string, Expectation>();
  const losses: string[] = [];
  try {
    for (let life = 1; life <= kills; life += 1) {
      const count = (place: number) => 200 + Math.floor(chance(seed, life, place) * 4_000);
      const offer = [count(1), count(2), count(3)] as const;
      provider.behave();
      provider.setCatalogue({ channels: offer[0], movies: offer[1], series: offer[2] }, life);
      provider.misbehave({ match: pick(LISTS, seed, life, 4), ...pick(FAULTS, seed, life, 5) });
      const data: HouseholdData = {
        dataDirectory: join(folder, 'data'),
        provider: { id: 'siege', name: 'Siege', type: 'xtream', ...provider.accounts.xtream },
        offer,
      };
      const lost = await live(join(built, 'household.js'), data, chance(seed, life, 6), expected);
      losses.push(...lost.map((loss) => `life ${life}: ${loss}`));
      onLife?.(life, lost);
    }
  } finally {
    await provider.close();
    rmSync(folder, { recursive: true, force: true });
    rmSync(built, { recursive: true, force: true });
  }
  return losses;
}

interface Expectation {
  stored: string[];
  /** What was on its way. */
  wanted: string[][];
}

/** Runs the app until it is killed, `moment` of the longest life after its start. */
function live(
  file: string,
  data: HouseholdData,
  moment: number,
  expected: Map<string, Expectation>,
): Promise<string[]> {
  const lost: string[] = [];
  const child = fork(file, [JSON.stringify(data)], { stdio: ['ignore', 'ignore', 'pipe', 'ipc'] });
  let complaints = '';
  child.stderr?.on('data', (text) => {
    complaints = `${complaints}${text}`.slice(-2_000);
  });
  let timer = setTimeout(() => {
    lost.push(`the app does not start: ${complaints}`);
    child.kill('SIGKILL');
  }, START_MS);
  let hasStarted = false;

  child.on('message', ({ name, kind, value }: Report) => {
    const expectation = expected.get(name);
    if (kind === 'wants') {
      expectation?.wanted.push(value);
      return;
    }
    if (expectation && !isRight(value, expectation)) {
      const { stored, wanted } = expectation;
      lost.push(
        `${name} ${kind} ${value.join()} where ${stored.join()} was stored and ${wanted.join(' or ')} wanted`,
      );
    }
    expected.set(name, { stored: value, wanted: [] });
    if (hasStarted || kind !== 'has') return;
    hasStarted = true;
    clearTimeout(timer);
    timer = setTimeout(() => child.kill('SIGKILL'), moment * LONGEST_LIFE_MS);
  });
  // What it has said before its end still arrives after it.
  return Promise.all([once(child, 'exit'), once(child, 'disconnect')]).then(([[, signal]]) => {
    clearTimeout(timer);
    if (signal !== 'SIGKILL') lost.push(`the app ended by itself: ${complaints}`);
    return lost;
  });
}

const isRight = (value: readonly string[], { stored, wanted }: Expectation) =>
  value.every((part, place) => part === stored[place] || wanted.some((next) => part === next[place]));
