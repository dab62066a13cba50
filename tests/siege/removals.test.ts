import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { chance } from '../provider/random';
import { BesiegedApp } from './BesiegedApp';
import { buildHousehold } from './besiege';
import { startSurroundings } from './startSurroundings';

const KILLS = Number(process.env.KILLS ?? 5);
const SEED = Number(process.env.SEED ?? 37);
/** A removal takes about so long. */
const LONGEST_LIFE_MS = 400;

test('of a provider that is removed while the app is killed nothing is left after the next start', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'velmora-removals-'));
  const built = await buildHousehold();
  const surroundings = await startSurroundings(SEED, 'm3u');
  const complaints: string[] = [];
  const app = new BesiegedApp({
    dataDirectory: folder,
    household: join(built, 'household.js'),
    onReport() {},
    onEnd: (text) => complaints.push(text),
  });
  const start = () => app.start(surroundings.home);
  try {
    await start();
    for (let kill = 1; kill <= KILLS; kill += 1) {
      const guest = `guest-${kill}`;
      await app.ask('addGuest', guest);
      app.ask('removeGuest', guest).catch(() => {});
      await delay(chance(SEED, kill, 1) * LONGEST_LIFE_MS);
      await app.kill(chance(SEED, kill, 2) < 0.7 ? 'host' : 'page');
      await start();
      // Killed before anything was stored, the app still has it.
      if ((await app.ask('findRemains', guest)).includes('the profile')) await app.ask('removeGuest', guest);
      await expect.poll(() => app.ask('findRemains', guest)).toEqual([]);
    }
    expect(complaints).toEqual([]);
  } finally {
    await app.kill('host');
    await surroundings.close();
    for (const each of [folder, built]) rmSync(each, { recursive: true, force: true });
  }
}, 600_000);
