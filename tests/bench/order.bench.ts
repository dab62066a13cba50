/*
 * Fills a library with categories of 50,000, 100,000 and 300,000 channels and times how their
 * order is read and changed. The work runs in the page behind the measurements object, while this
 * side repeats it through bestOf and turns the results into figures. The library is stored first
 * and the page reloaded, so that the app starts with it. The last part drives the sorting screen
 * by keys.
 */
import type { Figure } from './Bench';
import { bestOf } from './bestOf';
import { openHostPage } from './openHostPage';
import type { Measurements } from './orderPage/page';

declare const measurements: Measurements;

const SIZES = [50_000, 100_000, 300_000];
const ROUNDS = 5;

/** The order of categories with very many channels: its first page, its page after a move, a long move and "End". */
export default async function measureOrder(): Promise<Figure[]> {
  const { page, close } = await openHostPage('orderPage');
  try {
    await page.evaluate((sizes) => measurements.addLibrary(sizes), SIZES);
    // The reload replaces the window, so the measurements have to be awaited again, and settle
    // then waits until the app has finished loading.
    await page.reload();
    await page.waitForFunction('window.measurements');
    await page.evaluate(() => measurements.settle());
    const figures: Figure[] = [];
    // Only the first two sizes, 50,000 and 100,000, are compared on the way to the end.
    const [small = 0, large = 0] = SIZES;
    // The row comes from the zero-based place 40,000, so every size has to be larger than that.
    const move = (size: number) => page.evaluate((count) => measurements.move(count, 40_000, 0), size);
    // So that there is something to write again.
    await move(small);
    const write = await bestOf(ROUNDS, {
      took: async () => (await move(small)).move,
      floor: () => page.evaluate(() => measurements.writeAgain()),
    });
    // The floor gets 100 ms on top: a bare write of 30 ms gives a move 130 ms at a limit of 1.
    const answered = { ...write, floor: write.floor + 100, limit: 1 };
    figures.push({ what: 'move from place 40,000 to 1 / its bare write and 100 ms', ...answered });

    for (const size of SIZES) {
      const name = size.toLocaleString('en');
      const readRows = () => page.evaluate((count) => measurements.readRows(count), size);
      // The holds are collected beside the times that bestOf gets. The smallest of the rounds is
      // kept, and infinity lets the first reading win.
      let readHold = Number.POSITIVE_INFINITY;
      let moveHold = Number.POSITIVE_INFINITY;
      const first = await bestOf(ROUNDS, {
        floor: readRows,
        async took() {
          const reading = await page.evaluate((count) => measurements.readFirstPage(count), size);
          readHold = Math.min(readHold, reading.hold);
          return reading.page;
        },
      });
      figures.push({ what: `first page of ${name} / their rows`, ...first, limit: 3 });
      const again = await bestOf(ROUNDS, {
        floor: readRows,
        async took() {
          const moved = await move(size);
          moveHold = Math.min(moveHold, moved.hold);
          return moved.page;
        },
      });
      figures.push({ what: `page after a move in ${name} / their rows`, ...again, limit: 3 });
      figures.push({ what: `longest hold while ${name} are read`, took: readHold, floor: 50, limit: 1 });
      figures.push({
        what: `longest hold while a move in ${name} is stored`,
        took: moveHold,
        floor: 50,
        limit: 1,
      });
    }

    // Opening the screen is not in the time, which the page takes only for the way to the end.
    const goToEnd = async (size: number) => {
      await page.evaluate((count) => measurements.openScreen(count), size);
      const { took, hold } = await page.evaluate((count) => measurements.goToEnd(count), size);
      longestHold = Math.min(longestHold, hold);
      return took;
    };
    let longestHold = Number.POSITIVE_INFINITY;
    const end = await bestOf(ROUNDS, { took: () => goToEnd(large), floor: () => goToEnd(small) });
    figures.push({ what: '"End" with 100,000 / with 50,000', ...end, limit: 3 });
    figures.push({ what: 'longest hold on the way to the end', took: longestHold, floor: 50, limit: 1 });
    return figures;
  } finally {
    await close();
  }
}
