import { expect, test } from 'vitest';
import { guide, item, StandInTv } from '../../../tests/stage/standInTv';
import { FocusRoot } from './FocusNode';
import type { RemoteEvent } from './RemoteControl';

const tile = (name: string, left = 0, top = 0) => item(name, [left, top, 100, 50]);

function logEvents(tv: StandInTv, root = tv.page, name = '') {
  return tv.remote.subscribe(root, ({ eventType, eventKeyAction, repeatCount }) => {
    tv.log.push(`${name}${eventType}:${eventKeyAction}x${repeatCount}`);
  });
}

test.each([
  ['right', 'right:0x0, a blur, b focus'],
  ['PageDown', 'pageDown:0x0'],
  ['ChannelUp', 'channelUp:0x0'],
  ['ok', 'select:1x0, a press'],
  ['MediaPlayPause', 'playPause:1x0'],
  ['Pause', 'playPause:1x0'],
  ['MediaPause', 'playPause:1x0'],
  ['MediaTrackPrevious', 'previous:1x0'],
  ['back', ''],
  ['q', ''],
])('the key %s', (key, told) => {
  const tv = new StandInTv([tile('a'), tile('b', 120)]).focus('a');
  logEvents(tv);
  tv.told();
  tv.press(key);
  expect(tv.told()).toBe(told);
});

test('a held direction repeats, a held media key counts once', () => {
  const tv = new StandInTv([tile('a')]).focus('a');
  logEvents(tv);
  tv.told();
  tv.hold('down').hold('MediaPlayPause');
  expect(tv.told()).toBe('down:0x0, down:2x1, playPause:1x0');
});

test('listeners see the element that had focus at the press, and what they open keeps the focus', () => {
  const tv = new StandInTv([tile('a'), tile('b', 120)]).focus('a');
  const seen: [string | null, number | undefined][] = [];
  const off = tv.remote.subscribe(tv.page, ({ focusedTag }: RemoteEvent) => {
    seen.push([tv.focused, focusedTag]);
    tv.add([tile('pause', 500)]);
    tv.change('pause', { preferred: true });
    tv.engine.requestPreferred(tv.node('pause'));
  });
  tv.told();
  tv.press('right');
  expect(seen).toEqual([['a', tv.node('a').tag]]);
  expect([tv.focused, tv.told()]).toEqual(['pause', 'a blur, pause focus']);

  off();
  tv.focus('a');
  tv.remote.subscribe(tv.page, () => tv.engine.openModal(new FocusRoot('modal')));
  expect(tv.press('right').focused, 'nothing moves behind an opened layer').toBe(null);
});

test('a trap that comes up with the press holds the focus back', () => {
  const tv = new StandInTv([guide('menu', [0, 0, 100, 50], {}, [tile('a')]), tile('b', 120)]).focus('a');
  tv.remote.subscribe(tv.page, () => {
    const menu = tv.node('menu').props.guide;
    if (menu) menu.traps = { right: true };
  });
  expect(tv.press('right').focused).toBe('a');
});

test('OK presses what held focus from press to release, after the raw event', () => {
  const tv = new StandInTv([tile('a'), tile('b', 120)]).focus('a');
  logEvents(tv);
  tv.told();

  tv.remote.keyDown('Enter', false);
  tv.focus('b');
  tv.remote.keyUp('Enter');
  expect(tv.told()).toBe('a blur, b focus, select:1x0');

  tv.change('b', { unpressable: true });
  tv.press('ok');
  expect(tv.told(), 'a disabled button keeps focus').toBe('select:1x0');

  tv.remove('b');
  tv.told();
  tv.press('ok');
  expect(tv.told(), 'focus nowhere').toBe('select:1x0');

  tv.focus('a').remote.subscribe(tv.page, () => tv.remove('a'));
  tv.told();
  tv.press('ok');
  expect(tv.told(), 'gone with the raw event').toBe('select:1x0, a blur');
});

test('OK held is a long press where there is one, and its release does nothing', () => {
  const tv = new StandInTv([tile('a'), tile('b', 120)]).focus('a');
  logEvents(tv);
  tv.change('a', { onLongPress: () => tv.log.push('a menu') });
  tv.told();
  tv.hold('ok');
  expect(tv.told()).toBe('a menu');
  tv.focus('b').hold('ok');
  expect(tv.told()).toBe('a blur, b focus, select:1x0, b press');
});

test('only the top layer hears the remote', () => {
  const tv = new StandInTv([tile('a')]).focus('a');
  const modal = new FocusRoot('modal');
  logEvents(tv, tv.page, 'page ');
  const off = logEvents(tv, modal, 'first ');
  logEvents(tv, modal, 'second ');
  tv.engine.openModal(modal);
  tv.settle();
  tv.told();
  tv.press('up');
  expect(tv.told()).toBe('first up:0x0, second up:0x0');
  off();
  tv.press('up');
  expect(tv.told()).toBe('second up:0x0');
});

test('a text field that is edited keeps its keys from press to release', () => {
  const tv = new StandInTv([tile('a'), tile('b', 120)]).focus('a');
  logEvents(tv);
  tv.told();
  tv.editing = true;
  expect(tv.remote.keyDown('ArrowRight', false), 'the field gets it').toBe(false);
  tv.editing = false;
  tv.remote.keyDown('ArrowRight', true);
  expect(tv.remote.keyUp('ArrowRight')).toBe(false);
  expect([tv.focused, tv.told()]).toEqual(['a', '']);
  expect(tv.press('right').focused).toBe('b');
});

test('digits write into the form of the top layer alone, and each press counts once', () => {
  const tv = new StandInTv([tile('a')]).focus('a');
  const write = (root: FocusRoot, name: string) =>
    tv.remote.handleDigits(root, (digit) => tv.log.push(`${name} ${digit}`) > 0);
  const isTaken = (key: string) => tv.remote.keyDown(key, false);
  const modal = new FocusRoot('modal');
  const close = write(modal, 'PIN');
  tv.told();
  expect(isTaken('1')).toBe(false);
  tv.engine.openModal(modal);
  write(tv.page, 'page');
  expect([isTaken('1'), tv.remote.keyDown('1', true), isTaken('Backspace')]).toEqual([true, true, true]);
  tv.editing = true;
  expect(isTaken('2'), 'a field that is edited keeps them').toBe(false);
  tv.editing = false;
  close();
  expect(isTaken('3')).toBe(false);
  expect(tv.told()).toBe('PIN 1, PIN null');
});

test('backspace leads back where it has nothing to delete, but not while it is held from a field that has gone', () => {
  const tv = new StandInTv([tile('a')]).focus('a');
  tv.page.onBack = () => tv.log.push('back');
  tv.engine.setRoutes([tv.page]);
  tv.told();
  let digits = '12';
  const closePin = tv.remote.handleDigits(tv.page, () => {
    const isFilled = digits !== '';
    digits = digits.slice(0, -1);
    return isFilled;
  });
  tv.hold('Backspace');
  expect([digits, tv.told()]).toEqual(['1', '']);
  tv.hold('Backspace');
  expect([digits, tv.told()]).toEqual(['', '']);
  tv.hold('Backspace');
  expect(tv.told(), 'of an empty form').toBe('back');
  closePin();

  tv.editing = true;
  tv.remote.keyDown('Backspace', false);
  tv.editing = false;
  tv.remote.keyDown('Backspace', true);
  tv.remote.keyUp('Backspace');
  expect(tv.told(), 'of a field').toBe('');

  // In a hurry, people press it more often than there are letters.
  tv.press('Backspace', 'Backspace').hold('Backspace');
  expect(tv.told()).toBe('');
  tv.hold('Backspace');
  expect(tv.told()).toBe('back');

  tv.editing = true;
  tv.press('Backspace');
  tv.editing = false;
  tv.press('ArrowDown', 'Backspace');
  expect(tv.told(), 'after another key').toBe('back');
});

test('the keys that a browser moves and scrolls with do nothing, and write in a text field', () => {
  const tv = new StandInTv([tile('a')]).focus('a');
  const stopped = () => ['Tab', ' ', 'Home', 'End', 'q'].filter((key) => tv.remote.keyDown(key, false));
  expect(stopped()).toEqual(['Tab', ' ', 'Home', 'End']);
  tv.editing = true;
  expect(stopped()).toEqual(['Tab']);
});

test('back asks the newest handler of the top layer first, then the layer itself', () => {
  const tv = new StandInTv([tile('a')]);
  const say = (text: string, consumed: boolean) => () => {
    tv.log.push(text);
    return consumed;
  };
  tv.page.onBack = say('route', true);
  tv.engine.setRoutes([tv.page]);
  tv.remote.handleBack(tv.page, 1, say('shell', false));
  const closeMenu = tv.remote.handleBack(tv.page, 3, say('menu', true));
  tv.remote.handleBack(tv.page, 2, say('tab', false));
  tv.press('back');
  expect(tv.told()).toBe('menu');
  closeMenu();
  tv.hold('back');
  expect(tv.told(), 'once, however long it is held').toBe('tab, shell, route');

  const modal = new FocusRoot('modal');
  modal.onBack = say('modal', true);
  tv.engine.openModal(modal);
  tv.press('back', 'BrowserBack', 'Close');
  expect(tv.told()).toBe('modal, modal, modal');
});
