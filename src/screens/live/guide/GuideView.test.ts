import { expect, test } from 'vitest';
import type { EpgProgram } from '../../../library/epgTypes';
import { GuideView } from './GuideView';

const MINUTE = 60_000;
const HOUR = 60 * MINUTE;
const NOW = new Date(2025, 5, 2, 12, 10).getTime();

const programs = Array.from({ length: 48 }, (_, index) => {
  const start = new Date(2025, 5, 2).getTime() + index * HOUR;
  return { id: `${index}`, title: `${index} h`, start, end: start + HOUR } as EpgProgram;
});

function openGuide() {
  const scroll = {
    current: 0,
    set(x: number) {
      scroll.current = x;
    },
  };
  const view = new GuideView(NOW, 4, scroll);
  view.resize(720);
  const on = (row = programs) =>
    view.cursorMs.get() === null ? 'channel' : view.programAtCursor(row)?.title;
  const isInView = () => {
    const program = view.programAtCursor(programs) as EpgProgram;
    return program.start < view.shown.endMs && program.end > view.shown.startMs;
  };
  return { view, on, isInView };
}

test('the guide opens at now, and right goes from programme to programme as far as it reaches', () => {
  const { view, on, isInView } = openGuide();
  expect([on(), view.shown]).toEqual(['12 h', { startMs: NOW - 1.5 * HOUR, endMs: NOW + 1.5 * HOUR }]);
  view.limit({ startMs: NOW - 5 * HOUR, endMs: NOW + 6 * HOUR });
  const seen = Array.from({ length: 7 }, () => {
    view.moveRight(programs);
    return isInView() && on();
  });
  expect(seen).toEqual(['13 h', '14 h', '15 h', '16 h', '17 h', '18 h', '18 h']);
});

test('left leads to the channel, past what has been only where it can be played', () => {
  const pressLeft = (isPastPlayable: boolean) => {
    const { view, on } = openGuide();
    view.limit({ startMs: NOW - 4 * HOUR, endMs: NOW + 6 * HOUR });
    const seen: unknown[] = [];
    while (view.moveLeft(programs, isPastPlayable)) seen.push(on());
    return seen;
  };
  expect(pressLeft(false)).toEqual(['11 h', '10 h', 'channel']);
  expect(pressLeft(true)).toEqual(['11 h', '10 h', '9 h', '8 h', 'channel']);
});

test('in another row the remote is on the programme nearest to its time, in one without programmes on none', () => {
  const { view, on } = openGuide();
  view.moveRight(programs);
  const short = [
    { title: 'before', start: NOW - HOUR, end: NOW + 40 * MINUTE },
    { title: 'after', start: NOW + 55 * MINUTE, end: NOW + 2 * HOUR },
    { title: 'tomorrow', start: NOW + 24 * HOUR, end: NOW + 25 * HOUR },
  ] as EpgProgram[];
  expect([on(short), on([]), on(short.slice(2))]).toEqual(['after', undefined, undefined]);
  view.moveRight([]);
  expect(on()).toBe('14 h');
});

test('older programmes of a further page do not move the time in view', () => {
  const { view } = openGuide();
  const { shown } = view;
  view.limit({ startMs: NOW - 100 * HOUR, endMs: NOW + 200 * HOUR });
  expect(view.shown).toEqual(shown);
});

test('jumps bring their time to the middle; a new guide leads back to now, but not away from a channel', () => {
  const { view, on } = openGuide();
  view.limit({ startMs: NOW - 100 * HOUR, endMs: NOW + 200 * HOUR });
  const seen = [
    () => view.jump('plus2'),
    () => view.jumpByDays(1),
    () => view.returnToNow(),
    () => view.cursorMs.set(null),
    () => view.returnToNow(),
  ].map((act) => {
    act();
    const { startMs, endMs } = view.shown;
    return [view.lastJump.get(), (startMs + endMs) / 2 - NOW, on()];
  });
  expect(seen).toEqual([
    ['plus2', 2 * HOUR, '14 h'],
    // The time at the left edge, a day on.
    [null, 24.5 * HOUR, '36 h'],
    ['now', 0, '12 h'],
    ['now', 0, 'channel'],
    ['now', 0, 'channel'],
  ]);
});

test('the remote passes a gap in the guide hour by hour, in both directions', () => {
  const { view, on } = openGuide();
  view.limit({ startMs: NOW - 24 * HOUR, endMs: NOW + 24 * HOUR });
  const row = programs.filter(({ title }) => title === '12 h' || title === '17 h');
  const press = (move: () => unknown) => {
    move();
    const { startMs, endMs } = view.stretchAtCursor(row) ?? { startMs: 0, endMs: 0 };
    return on(row) ?? [new Date(startMs).getHours(), new Date(endMs).getHours()];
  };
  const right = Array.from({ length: 4 }, () => press(() => view.moveRight(row)));
  const left = Array.from({ length: 4 }, () => press(() => view.moveLeft(row, true)));
  expect([right, left]).toEqual([
    [[14, 15], [15, 16], [16, 17], '17 h'],
    [[16, 17], [15, 16], [14, 15], '12 h'],
  ]);
});

test('no programme is left out where those of a guide overlap', () => {
  const { view, on } = openGuide();
  view.limit({ startMs: NOW - 24 * HOUR, endMs: NOW + 24 * HOUR });
  const row = programs.map((program) => ({ ...program, end: program.end + MINUTE }));
  const right = Array.from({ length: 3 }, () => {
    view.moveRight(row);
    return on(row);
  });
  const left = Array.from({ length: 3 }, () => {
    view.moveLeft(row, true);
    return on(row);
  });
  expect([right, left]).toEqual([
    ['13 h', '14 h', '15 h'],
    ['14 h', '13 h', '12 h'],
  ]);
});

test('who comes back after a while is on what runs by then, or on the recording that was left', () => {
  const { view, on, isInView } = openGuide();
  view.limit({ startMs: NOW - 100 * HOUR, endMs: NOW + 200 * HOUR });
  const comeBackAfter = (ms: number) => {
    view.leaveRow(programs);
    view.nowMs += ms;
    view.enterRow();
    return isInView() && on();
  };
  const { shown } = view;
  expect([comeBackAfter(HOUR), view.shown]).toEqual(['13 h', shown]);
  expect(comeBackAfter(4 * HOUR)).toBe('17 h');
  view.moveLeft(programs, true);
  expect(comeBackAfter(HOUR)).toBe('16 h');
  view.jump('now');
  view.leaveRow(programs);
  view.jumpByDays(1);
  const tomorrow = on();
  view.nowMs += MINUTE;
  view.enterRow();
  expect(on()).toBe(tomorrow);
});
