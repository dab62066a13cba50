import type { Figure } from './Bench';
import { openBuiltApp } from './openBuiltApp';

const LOADS = 10;

function markFirstScreen(): void {
  new MutationObserver((_, observer) => {
    if (document.querySelector('[data-testid=splash]')) return;
    if (!document.querySelector('[data-testid=home-nav-home]')) return;
    observer.disconnect();
    performance.mark('first screen');
  }).observe(document, { childList: true, subtree: true });
}

/** How long the built app takes to the tabs over a library that is there, from the request of the page. */
export default async function measureStart(): Promise<Figure[]> {
  const { page, hostStart, reload, close } = await openBuiltApp({}, markFirstScreen);
  try {
    const loads: number[] = [];
    for (let load = 0; load < LOADS; load++) {
      await reload();
      const mark = await page.waitForFunction(
        () => performance.getEntriesByName('first screen')[0]?.startTime,
      );
      loads.push((await mark.jsonValue()) as number);
    }
    return [
      { what: 'start of the host', took: hostStart },
      { what: 'page load to the first screen', took: Math.min(...loads) },
    ];
  } finally {
    await close();
  }
}
