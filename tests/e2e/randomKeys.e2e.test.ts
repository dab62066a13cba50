import type { Page } from 'playwright';
import { test } from 'vitest';
import { chance, pick } from '../provider/random';
import { furnishHomes } from './furnishHomes';

// KEYS_SECONDS=600 presses keys for ten minutes, KEYS_SEED chooses others.
const seconds = Number(process.env.KEYS_SECONDS ?? 20);
const seed = Number(process.env.KEYS_SEED ?? 1);

const homes = furnishHomes({ size: { channels: 300, movies: 400, series: 60 } });

const TABS = ['home', 'channels', 'movies', 'series', 'favorites', 'recent', 'search', 'settings'];
/** What stands below the tabs; from there, too, back leaves the app. */
const UNLOCK = 'unlock';
const SIDEBAR = [...TABS, UNLOCK];
const KEYS_IN_TAB = 40;
const MOVES = ['ArrowUp', 'ArrowDown', 'ArrowLeft', 'ArrowRight', 'ArrowDown', 'ArrowRight'];
const LEAPS = ['PageDown', 'PageUp'];
/** The longest that a screen may take to give the focus to something. */
const MOST_MS = 5_000;
const LONG_PRESS_MS = 600;

const look = (page: Page) =>
  page.evaluate((unlock) => {
    const { activeElement, body } = document;
    const isNowhere = activeElement === null || activeElement === body;
    const video = document.querySelector('video');
    const id = activeElement?.getAttribute('data-testid');
    return {
      name: isNowhere ? null : (activeElement.ariaLabel ?? activeElement.textContent),
      tab: id === 'home-adult-visibility' ? unlock : id?.match(/^home-nav-(.*)/)?.[1],
      isInDialog: activeElement?.closest('[role=alertdialog]') != null,
      /** Over a picture that fills the screen nothing needs the focus. */
      isPlaying: video !== null && video.clientWidth > innerWidth / 2,
    };
  }, UNLOCK);

test('whatever keys are pressed, something has the focus', {
  timeout: seconds * 1000 + 60_000,
}, async (context) => {
  const { page, complaints } = await homes.open(context);
  const way: string[] = [];
  const fail = (what: string) => {
    throw new Error(`Seed ${seed}, key ${way.length}: ${what} after\n${way.slice(-12).join('\n')}`);
  };
  const press = async (key: string, holdMs = 0) => {
    await page.keyboard.press(key, { delay: holdMs });
    let seen = await look(page);
    for (const since = Date.now(); seen.name === null && !seen.isPlaying; seen = await look(page)) {
      if (Date.now() - since > MOST_MS) fail(`${key} loses the focus`);
    }
    way.push(`${key}${holdMs ? ' held' : ''}: ${seen.name?.slice(0, 60)}`);
    // Streams that are left while they open are no fault of the page.
    const complaint = complaints.find((complaint) => !complaint.startsWith('Failed to load'));
    if (complaint) fail(complaint);
    return seen;
  };
  const goToTab = async (tab: string) => {
    let { tab: at } = await look(page);
    while (at !== tab) {
      const isBelow = at !== undefined && SIDEBAR.indexOf(tab) > SIDEBAR.indexOf(at);
      const next = await press(at === undefined ? 'Escape' : isBelow ? 'ArrowDown' : 'ArrowUp');
      // What fails late says so wherever people are by then.
      const isLedAway = next.tab === undefined && !next.isInDialog;
      if (at !== undefined && (next.tab === at || isLedAway)) fail(`no way to ${tab} from ${at}`);
      at = next.tab;
    }
    await press('Enter');
  };

  const endsAt = Date.now() + seconds * 1000;
  for (let round = 0; Date.now() < endsAt; round += 1) {
    const tab = pick(TABS, seed, round);
    await goToTab(tab);
    for (let step = 0; step < KEYS_IN_TAB && Date.now() < endsAt; step += 1) {
      const kind = chance(seed, round, step);
      const seen = await look(page);
      // There the keys could delete the provider, and back would leave the app.
      const isHarmless = tab !== 'settings' && seen.tab === undefined;
      if (seen.isPlaying || (kind < 0.06 && seen.tab === undefined)) await press('Escape');
      else if (kind < 0.14 && isHarmless) await press('Enter');
      else if (kind < 0.16 && isHarmless) await press('Enter', LONG_PRESS_MS);
      else await press(pick(kind < 0.25 ? LEAPS : MOVES, seed, round, step, 1));
    }
  }
  console.log(`${way.length} keys in ${seconds} s with seed ${seed}, and the focus was never lost`);
});
