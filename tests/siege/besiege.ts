import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';
import { pathToFileURL } from 'node:url';
import { bundleForNode } from '../../host/bundleForNode.mjs';
import { installEverydayBrowser } from '../cloud/installEverydayBrowser';
import { writeClient } from '../cloud/writeClient';
import { chance } from '../provider/random';
import { BesiegedApp } from './BesiegedApp';
import { Promises } from './Promises';
import { type BesiegedProvider, startSurroundings } from './startSurroundings';

export interface Siege {
  /** Decides on the offers, on the faults of provider and cloud, and on what is killed when. */
  seed: number;
  provider: BesiegedProvider;
  kills: number;
  /** Hears what was lost in each attack. */
  onAttack?(attack: number, lost: readonly string[]): void;
}

const LONGEST_LIFE_MS = 4_000;
const LONGEST_START_MS = 1_500;

/**
 * Kills the two apps of a household again and again while their provider and their cloud misbehave. Gives what people
 * have lost, which is nothing.
 */
export async function besiege({ seed, provider, kills, onAttack }: Siege): Promise<string[]> {
  const folder = mkdtempSync(join(tmpdir(), 'velmora-siege-'));
  const built = await buildHousehold();
  installEverydayBrowser();
  const surroundings = await startSurroundings(seed, provider);
  process.env.VELMORA_CLOUD_SERVICE = surroundings.cloudService;
  const promises = new Promises();

  function createApp(name: string): BesiegedApp {
    const dataDirectory = join(folder, name);
    writeClient(dataDirectory);
    return new BesiegedApp({
      dataDirectory,
      household: join(built, 'household.js'),
      onReport: ({ kind, possession, isShared, value }) =>
        promises[kind](isShared ? possession : `${possession} (${name})`, value),
      onEnd: (complaints) => promises.broken.push(`the ${name} has ended by itself: ${complaints}`),
    });
  }
  const apps = [createApp('television'), createApp('phone')] as const;
  /** The one that has changed what both have. */
  let [writer, reader] = apps;

  async function attack(number: number): Promise<void> {
    const random = (place: number) => chance(seed, number, place);
    [writer, reader] = random(10) < 0.5 ? apps : [apps[1], apps[0]];
    const offer = surroundings.offerFor(number);
    await writer.ask('change', offer, ['own', 'shared']);
    await reader.ask('change', offer, ['own']);
    surroundings.misbehave(number);
    // Nobody can tell a favourite that was removed since from one that another device has added.
    if (surroundings.hasOldBackup) promises.alwaysRight.set('favorites', 'true');
    const ends = apps.map(async (app, index) => {
      await delay(random(11 + index) * LONGEST_LIFE_MS);
      await app.kill(random(13 + index) < 0.7 ? 'host' : 'page');
    });
    await Promise.all(ends);
    if (random(15) < 0.3) await killAtStart(random(16) * LONGEST_START_MS);
  }

  const start = () => Promise.all(apps.map((app) => app.start(surroundings.home)));
  const killHosts = () => Promise.all(apps.map((app) => app.kill('host')));

  /** What the last end has left over is not yet put right. */
  async function killAtStart(afterMs: number): Promise<void> {
    const starting = Promise.allSettled(apps.map((app) => app.start(surroundings.home)));
    await delay(afterMs);
    await killHosts();
    await starting;
  }

  /** Both have the same, whatever the person had to choose on the way. */
  async function getInStep(): Promise<void> {
    const went = [
      await writer.ask('getInStep', 'own'),
      await reader.ask('getInStep', 'cloud'),
      // The other may have brought something of its own.
      await writer.ask('getInStep', 'own'),
    ];
    if (went.flat().includes('conflict') && !surroundings.hasOldBackup) {
      promises.broken.push(
        `people have to choose where one alone has changed: ${went.map((each) => each.join()).join(' and ')}`,
      );
    }
    for (const app of apps) await app.ask('look', ['shared']);
    promises.alwaysRight.clear();
    surroundings.noteBackup();
  }

  try {
    await start();
    await writer.ask('createBackup');
    await writer.ask('takePairingCode', await reader.ask('showPairingCode'));
    await reader.ask('finishPairing');
    await getInStep();
    for (let number = 1; number * apps.length <= kills; number += 1) {
      const known = promises.broken.length;
      await attack(number);
      surroundings.behave();
      await start();
      await Promise.all([writer.ask('look', ['own', 'shared']), reader.ask('look', ['own'])]);
      await getInStep();
      onAttack?.(number, promises.broken.slice(known));
    }
    return promises.broken;
  } finally {
    await killHosts();
    await surroundings.close();
    for (const each of [folder, built]) rmSync(each, { recursive: true, force: true });
  }
}

/** Gives the folder of the built household.ts. Two apps that start would build the host at the same time. */
export async function buildHousehold(): Promise<string> {
  const built = resolve('build/run', `household-${process.pid}`);
  const file = pathToFileURL(resolve('host/launch/buildApp.mjs')).href;
  const { buildApp } = await import(/* @vite-ignore */ file);
  await buildApp(resolve('.'));
  await bundleForNode({ household: resolve('tests/siege/household.ts') }, built);
  return built;
}
