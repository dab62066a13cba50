import type { Browser, Page } from 'playwright';

interface Outlined {
  name: string;
  /** Around the outline, in the middle of its line. */
  spots: { side: string; x: number; y: number }[];
  colour: string;
}

/** Looks whether the outline of what has the focus can be seen on all its sides, or is cut by an edge or a neighbour. */
export class OutlineWatch {
  readonly #app: Page;
  readonly #eye: Promise<Page>;

  constructor(browser: Browser, app: Page) {
    this.#app = app;
    this.#eye = browser.newPage();
  }

  /** Null when all is seen; else what has the focus and the sides that are not. */
  async findCut(): Promise<string | null> {
    const outlined = await this.#app.evaluate(findOutline);
    if (!outlined) return 'nothing has the focus';
    const picture = (await this.#app.screenshot()).toString('base64');
    const cut = await (await this.#eye).evaluate(findMissingSides, { ...outlined, picture });
    return cut.length > 0 ? `${outlined.name}: ${cut.join(', ')}` : null;
  }

  async close(): Promise<void> {
    await (await this.#eye).close();
  }
}

// What follows runs in the page, each function by itself.

function findOutline(): Outlined | null {
  // The keys of the keyboard on the screen are chosen while their field keeps the focus.
  const element = document.querySelector('[data-key=chosen]') ?? document.activeElement;
  if (!element || element === document.body) return null;
  const { outlineColor, outlineOffset, outlineWidth } = getComputedStyle(element);
  const { left, right, top, bottom, width, height } = element.getBoundingClientRect();
  const reach = Number.parseFloat(outlineOffset) + Number.parseFloat(outlineWidth) / 2;
  // Not at the corners, which are round.
  const spots = [0.25, 0.5, 0.75].flatMap((share) => [
    { side: 'top', x: left + width * share, y: top - reach },
    { side: 'right', x: right + reach, y: top + height * share },
    { side: 'bottom', x: left + width * share, y: bottom + reach },
    { side: 'left', x: left - reach, y: top + height * share },
  ]);
  return { name: element.ariaLabel ?? element.textContent ?? '', spots, colour: outlineColor };
}

async function findMissingSides({
  picture,
  spots,
  colour,
}: Outlined & { picture: string }): Promise<string[]> {
  const image = new Image();
  image.src = `data:image/png;base64,${picture}`;
  await image.decode();
  const { width, height } = image;
  const canvas = Object.assign(document.createElement('canvas'), { width, height }).getContext('2d');
  canvas?.drawImage(image, 0, 0);
  const wanted = colour.match(/\d+/g)?.map(Number) ?? [];
  const isSeen = ({ x, y }: { x: number; y: number }) => {
    const seen = canvas?.getImageData(Math.floor(x), Math.floor(y), 1, 1).data ?? [];
    return wanted.slice(0, 3).every((part, index) => Math.abs(part - (seen[index] ?? 0)) < 30);
  };
  return [...new Set(spots.filter((spot) => !isSeen(spot)).map(({ side }) => side))];
}
