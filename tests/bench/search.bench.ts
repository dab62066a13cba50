/*
 * Fills a library with 100,000 channels, films and series each and a week of guide for 2,000 of
 * the channels, then times searches in the page. Everything is stored before the reload, so that
 * the app starts with it. The very first answer is taken once; the other figures are the middle
 * one of five readings.
 */
import type { Figure } from './Bench';
import { openHostPage } from './openHostPage';
import type { Measurements } from './searchPage/page';
import { storeWeekOfGuide } from './storeWeekOfGuide';

declare const measurements: Measurements;

const TITLES_OF_A_KIND = 100_000;
const CHANNELS_WITH_GUIDE = 2_000;
const ROUNDS = 5;

/** The search in 300,000 titles and a week of programmes, for a letter and a word that very many of them have. */
export default async function measureSearch(): Promise<Figure[]> {
  const { page, dataDirectory, close } = await openHostPage('searchPage');
  const usualTime = async (measure: (round: number) => Promise<number>) => {
    const readings: number[] = [];
    for (let round = 0; round < ROUNDS; round += 1) readings.push(await measure(round));
    // Sorted as numbers, the reading at index 2 of the five is the median, so one slow round does
    // not decide.
    return readings.sort((one, other) => one - other)[Math.floor(ROUNDS / 2)] ?? Number.NaN;
  };
  const search = async (text: string, expected: string) => {
    // Another one before, so that nothing is answered from memory.
    await page.evaluate(() => measurements.search('lighthouse 77'));
    const { took, firstKind } = await page.evaluate((word) => measurements.search(word), text);
    // A wrong kind in front means that the list is not the expected one, and its time would say
    // nothing.
    if (firstKind !== expected) throw new Error(`The first hit is ${firstKind}`);
    return took;
  };
  try {
    await page.evaluate((count) => measurements.addLibrary(count), TITLES_OF_A_KIND);
    // The same form as the tvgId of the page's titles, so the programmes belong to the channels
    // 0.tv to 1999.tv.
    const keys = Array.from({ length: CHANNELS_WITH_GUIDE }, (_, index) => `${index}.tv`);
    storeWeekOfGuide(dataDirectory, keys);
    await page.reload();
    await page.waitForFunction('window.measurements');
    await page.evaluate(() => measurements.readFirstPages());
    // Has to stay ahead of the repeated query, or it would no longer be the first.
    const first = await page.evaluate(() => measurements.querySearch('a'));
    const answer = await usualTime(() => page.evaluate(() => measurements.querySearch('a')));
    // Each round asks for another page, at offsets from 0 to 400.
    const tiles = await usualTime((round) =>
      page.evaluate((offset) => measurements.readPageDuringSearch('a', offset), round * 100),
    );
    return [
      { what: 'very first answer for "a" in 300,000 titles', took: first },
      { what: 'answer for "a" (at most 100 ms)', took: answer },
      { what: 'page of tiles asked for meanwhile (at most 100 ms)', took: tiles },
      { what: 'whole list for "a" (at most 300 ms)', took: await usualTime(() => search('a', 'live')) },
      {
        what: 'whole list of programmes for "prog" (at most 300 ms)',
        took: await usualTime(() => search('prog', 'epg')),
      },
    ];
  } finally {
    await close();
  }
}
