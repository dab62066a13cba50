/*
 * Checks which pictures held in a data address are turned away, and that judging a large one stays
 * quick.
 */
import { expect, test } from 'vitest';
import { MOVING_PICTURES } from '../../../tests/provider/movingPictures';
import { holdsUnfitPicture } from './holdsUnfitPicture';

const inAddress = (type: string, picture: Buffer) => `data:${type};base64,${picture.toString('base64')}`;

// Each type gets a case of its own, with both sides of the limit: 250 passes and 251 does not.
test.each(Object.entries(MOVING_PICTURES))(
  'a %s in an address may move as long as it is small',
  (type, draw) => {
    expect(holdsUnfitPicture(inAddress(type, draw(250)))).toBe(false);
    expect(holdsUnfitPicture(inAddress(type, draw(251)))).toBe(true);
  },
);

test('a large logo in an address is judged in about the time that the browser takes to read it', () => {
  // A real picture leads, so its type can still be recognised; the million bytes after it only add
  // length.
  const logo = Buffer.concat([MOVING_PICTURES['image/png'](100), Buffer.alloc(1_000_000, 'logo')]);
  const address = inAddress('image/png', logo);
  // The shortest of ten runs counts, which leaves out pauses that have nothing to do with the
  // code.
  const fastest = (run: () => void) =>
    Math.min(
      ...Array.from({ length: 10 }, () => {
        const start = performance.now();
        run();
        return performance.now() - start;
      }),
    );
  const reading = fastest(() => atob(new URL(address).href.slice('data:image/png;base64,'.length)));
  // Letter by letter it took thirty times as long.
  expect(fastest(() => holdsUnfitPicture(address))).toBeLessThan(12 * reading);
});
