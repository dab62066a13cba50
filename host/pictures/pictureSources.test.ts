/*
 * Checks which addresses are tried for a picture and in what order: each set is spread into an
 * array, so a swapped order fails too.
 */
import { expect, test } from 'vitest';
import { pictureSources } from './pictureSources';

const COMMONS = 'https://upload.wikimedia.org/wikipedia/commons';

// First comes the smallest served width of at least three quarters of the one asked for, then the
// next smaller: 640 needs 480, which gives 500 and 330. 2560 needs exactly 1920, and below 20
// there is nothing.
test.each([
  ['8/81/3sat_2019.svg/*px-3sat_2019.svg.png', 640, [500, 330]],
  ['9/91/TvOne.svg/*px-TvOne.svg.png', 2560, [1920, 1280]],
  ['a/a1/Arte.svg/langde-*px-Arte.svg.png', 200, [250, 120]],
  ['6/6c/HD-300px-2.png/*px-HD-300px-2.png', 512, [500, 330]],
  ['6/6c/2x2.svg/*px-2x2.svg.png', 20, [20]],
])('%s is asked for in widths that Wikimedia serves, not in %i', (path, asked, served) => {
  const copyOf = (width: number) => `${COMMONS}/thumb/${path.replace('*', String(width))}`;
  expect([...pictureSources(copyOf(asked))]).toEqual(served.map(copyOf));
});

// Only the copy of an SVG gains a ".png"; endings match in either case.
test.each([
  ['8/81/3sat_2019.svg', '8/81/3sat_2019.svg/500px-3sat_2019.svg.png'],
  ['0/0f/Das_Erste.PNG', '0/0f/Das_Erste.PNG/500px-Das_Erste.PNG'],
])('a smaller copy of %s comes before the picture itself', (original, copy) =>
  expect([...pictureSources(`${COMMONS}/${original}`)]).toEqual([
    `${COMMONS}/thumb/${copy}`,
    `${COMMONS}/${original}`,
  ]),
);

// A GIF gets no smaller copy, and a width in the name counts only on Wikimedia's host.
test('the addresses of other pictures stay', () => {
  const addresses = [`${COMMONS}/8/81/Moving.gif`, 'https://tv.example/thumb/640px-logo.png'];
  for (const address of addresses) expect([...pictureSources(address)]).toEqual([address]);
});
