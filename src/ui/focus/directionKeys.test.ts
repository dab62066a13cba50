import { expect, test } from 'vitest';
import { guide, item, StandInTv, type StandInView, scroller } from '../../../tests/stage/standInTv';
import { FocusRoot } from './FocusNode';

const row = (names: string, top: number, width = 100, left = 0) =>
  [...names].map((name, index) => item(name, [left + index * (width + 20), top, width, 50]));

interface Case {
  shown: string;
  views: StandInView[];
  from: string;
  /** Each key with the element that has focus after it; "-" is nobody. */
  keys: string;
}

const cases: Case[] = [
  {
    shown: 'a grid with a short last row and a button below it',
    views: [...row('abcd', 0), ...row('ef', 70), item('more', [360, 140, 100, 50])],
    from: 'a',
    keys: 'right b, right c, down f, up b, right c, right d, right d, down f, down more, up f',
  },
  {
    shown: 'a small button beside wide rows',
    views: [item('x', [0, 0, 600, 50]), item('y', [0, 70, 600, 50]), item('z', [700, 70, 40, 50])],
    from: 'x',
    keys: 'right z, left y, down y, up x',
  },
  {
    shown: 'links: to itself, to a neighbour, to nothing',
    views: [
      item('a', [0, 0, 100, 50], { to: { right: 'a', down: 'c' } }),
      item('b', [120, 0, 100, 50]),
      item('c', [120, 70, 100, 50]),
      item('d', [0, 70, 100, 50]),
    ],
    from: 'a',
    keys: 'right a, down c, left d, up a',
  },
  {
    shown: 'a trap that beats a link, and a link that beats destinations',
    views: [
      guide('menu', [0, 0, 100, 120], { traps: ['right'] }, [
        item('a', [0, 0, 100, 50], { to: { right: 'x', down: 'y' } }),
        item('b', [0, 70, 100, 50]),
      ]),
      guide('side', [120, 0, 100, 120], { to: ['x'] }, [
        item('x', [120, 0, 100, 50]),
        item('y', [120, 70, 100, 50]),
      ]),
    ],
    from: 'a',
    keys: 'right a, down y, left b, up a',
  },
  {
    shown: 'a region that remembers, beside one that sends focus on',
    views: [
      item('a', [0, 70, 100, 50]),
      guide('rail', [120, 0, 100, 200], { autoFocus: true }, [
        item('x', [120, 0, 100, 50]),
        item('y', [120, 70, 100, 50]),
        item('z', [120, 140, 100, 50]),
      ]),
      guide('bar', [240, 0, 100, 200], { to: ['q', 'p'] }, [
        item('p', [240, 0, 100, 50]),
        item('q', [240, 140, 100, 50], { focusable: false }),
      ]),
    ],
    from: 'a',
    keys: 'right x, down y, down z, left a, right z, right p',
  },
  {
    shown: 'a rail whose next tile is not mounted, above another rail',
    views: [
      scroller(
        'rail',
        [0, 0, 350, 50],
        { horizontal: true, unmounted: { before: false, after: true } },
        row('abc', 0),
      ),
      ...row('wxyz', 70),
    ],
    from: 'c',
    keys: 'right c, down y, up c, left b',
  },
  {
    shown: 'a list below its header, with a pane beside it',
    views: [
      item('header', [300, 0, 100, 40]),
      scroller('list', [0, 50, 200, 300], {}, [item('a', [0, 50, 200, 50]), item('b', [0, 110, 200, 50])]),
      item('pane', [300, 200, 100, 40]),
    ],
    from: 'a',
    // The pane stands lower than the last row, but not below the list.
    keys: 'right pane, up header, down a, down b, down b, up a, up header',
  },
  {
    shown: 'a list with nothing but a header above it',
    views: [item('header', [300, 0, 100, 40]), scroller('list', [0, 50, 200, 300], {}, row('a', 50))],
    from: 'a',
    keys: 'right a, up header',
  },
];

for (const { shown, views, from, keys } of cases)
  test(`direction keys: ${shown}`, () => {
    const tv = new StandInTv(views).focus(from);
    const steps = keys.split(', ').map((step) => step.split(' ')[0] as string);
    expect(steps.map((key) => `${key} ${tv.press(key).focused ?? '-'}`).join(', ')).toBe(keys);
  });

/** The browse screen with the mini player in its corner, as its host lays the doorways. */
function withMiniPlayer() {
  const tv = new StandInTv([
    guide('grid', [0, 0, 1000, 600], { traps: ['left'] }, [
      item('first', [0, 0, 450, 280]),
      item('last', [500, 0, 450, 280]),
      item('low', [500, 300, 450, 280]),
    ]),
  ]);
  const beside = new FocusRoot('beside');
  const controls = ['play', 'stop', 'full'].map((name, index) => item(name, [820 + index * 55, 520, 50, 50]));
  tv.add(controls, beside);
  return { tv, beside };
}

test('the mini player is entered past the last column and left through its own doorways', () => {
  const { tv, beside } = withMiniPlayer();
  tv.add([guide('entry', [815, 0, 175, 575], { to: ['play'] })], beside);
  expect(tv.focus('first').press('right').focused).toBe('last');
  expect(tv.press('right').focused).toBe('play');

  tv.remove('entry');
  tv.add([guide('exit up', [700, 400, 290, 110], { to: ['last'] })], beside);
  tv.add([guide('exit left', [690, 400, 8, 175], { to: ['last'] })], beside);
  expect(tv.press('right').focused).toBe('stop');
  expect(tv.press('up').focused).toBe('last');
  expect(tv.focus('play').press('left').focused).toBe('last');
});

test('with focus nowhere a key only finds a place for it', () => {
  const tv = new StandInTv([
    item('lost', [0, 0, 100, 50]),
    item('hidden', [0, -500, 100, 50]),
    guide('content', [0, 100, 500, 200], { autoFocus: true }, row('ab', 100)),
    item('wanted', [0, 400, 100, 50], { preferred: true }),
  ]);
  tv.focus('lost').change('lost', { focusable: false });
  expect(tv.focused).toBe(null);
  tv.change('lost', { focusable: true });
  expect(tv.press('down').focused, 'the last holder first').toBe('lost');

  tv.remove('lost');
  expect(tv.press('down').focused, 'then who asks for it').toBe('wanted');
  tv.remove('wanted');
  expect(tv.press('down').focused, 'then the first region').toBe('a');
  tv.remove('content');
  tv.add([item('shown', [0, 200, 100, 50])]);
  expect(tv.press('down').focused, 'then what shows').toBe('shown');
  tv.remove('shown');
  expect(tv.press('down').focused, 'then anything').toBe('hidden');
});

test('a menu whose entries are all disabled keeps the next key inside', () => {
  const tv = new StandInTv([
    ...row('xyz', 0),
    guide('menu', [0, 100, 500, 200], { traps: ['up', 'down'] }, row('ab', 100)),
  ]);
  tv.focus('b').change('a', { focusable: false });
  tv.change('b', { focusable: false });
  expect(tv.press('up').focused).toBe(null);
  tv.change('a', { focusable: true });
  expect(tv.press('up').focused).toBe('a');
});
