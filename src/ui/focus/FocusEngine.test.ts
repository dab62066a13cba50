/*
 * Runs the focus engine on a simulated television and checks who holds focus and what was told, in
 * which order. A request moves focus at once but is told later, so tests settle before they read
 * what came of it, and let a frame pass where a first focus is due. Each FocusRoot is a layer: a
 * route, a modal, or something beside the routes. Which of them are live decides who may take
 * focus, who is remembered for later and which watchers hear of it.
 */
import { expect, test } from 'vitest';
import { guide, item, StandInTv } from '../../../tests/stage/standInTv';
import { FocusRoot } from './FocusNode';

const tile = (name: string, left = 0, top = 0) => item(name, [left, top, 100, 50]);

test('everybody hears of a change in order: leaving from the inside out, entering from the outside in', () => {
  const tv = new StandInTv([
    guide('page', [0, 0, 500, 500], {}, [
      guide('rail', [0, 0, 200, 50], {}, [tile('a')]),
      guide('pane', [0, 100, 200, 50], {}, [tile('b', 0, 100)]),
    ]),
  ]);
  tv.node('page').props.onFocusCapture = () => tv.log.push('page hears');
  tv.node('pane').props.onFocusCapture = () => tv.log.push('pane hears');
  tv.focus('a');
  expect(tv.told()).toBe('page hears, a focus, page enter, rail enter');
  tv.press('down');
  // The page is around both tiles, so it is neither left nor entered, yet its capture handler
  // hears each focus.
  expect(tv.told()).toBe('a blur, rail leave, page hears, pane hears, b focus, pane enter');
});

test('requests move focus at once, tell later, and wait inside a handler', () => {
  const tv = new StandInTv([tile('a'), tile('b', 120), tile('c', 240)]);
  tv.engine.request(tv.node('a'));
  expect([tv.focused, tv.told()]).toEqual(['a', '']);
  tv.settle();
  expect(tv.told()).toBe('a focus');
  // A request for the holder brings it into view again but queues no change.
  tv.focus('a');
  expect(tv.told(), 'nothing for the focused element').toBe('');

  tv.change('b', {
    onFocus: () => {
      tv.log.push('b focus');
      // While handlers run, a request goes into a queue. Moving at once would change the holder
      // before everybody had been told about b.
      tv.engine.request(tv.node('c'));
      tv.log.push(`still ${tv.focused}`);
    },
  });
  tv.focus('b');
  expect(tv.told()).toBe('a blur, b focus, still b, b blur, c focus');

  tv.change('a', { focusable: false });
  tv.focus('a');
  expect([tv.focused, tv.told()]).toEqual(['c', '']);
});

test('an element that goes, or stops being focusable, is told and nobody takes its place', () => {
  const tv = new StandInTv([tile('a'), tile('b', 120)]).focus('a');
  tv.told();
  tv.change('a', { focusable: false });
  expect([tv.focused, tv.told()]).toEqual([null, 'a blur']);
  // The blur arrives after b was unmounted, because the engine keeps the place that it told last.
  tv.focus('b').remove('b');
  expect([tv.focused, tv.told()]).toEqual([null, 'b focus, b blur']);
});

test('who watches hears who has the focus in the end, and whether a key moved it; not while a menu is open', () => {
  const tv = new StandInTv([tile('a'), tile('b', 120)]);
  const heard: string[] = [];
  tv.engine.watch(tv.page, (holder, isByKey) => {
    const name = holder ? ['a', 'b'].find((each) => tv.node(each) === holder) : 'nobody';
    heard.push(isByKey ? `${name} by key` : `${name}`);
  });
  tv.focus('a').press('right').press('right');
  const menu = new FocusRoot('modal');
  tv.add([tile('yes'), tile('no', 120)], menu);
  tv.engine.openModal(menu);
  tv.focus('yes').press('right');
  tv.engine.closeModal(menu);
  // The key press in the menu was used up when that move was told, though the page was covered and
  // did not hear it. So b comes back without `by key`, and the loss and the return are heard as
  // one.
  tv.engine.returnFocus();
  expect(heard.splice(0)).toEqual(['a', 'b by key', 'b']);
  // Losing b queues null, and its blur handler then queues a request for a. Watchers are called
  // when both queues are empty, so they hear of a alone.
  tv.change('b', { onBlur: () => tv.engine.request(tv.node('a')) });
  tv.change('b', { focusable: false });
  tv.settle();
  expect(heard, 'nobody has had it for a moment only').toEqual(['a']);
});

test('who watches a screen that is back hears that what had the focus there has gone meanwhile', () => {
  const tv = new StandInTv([tile('a'), tile('b', 120)]);
  tv.engine.setRoutes([tv.page]);
  tv.focus('a').engine.setRoutes([tv.page, new FocusRoot('route')]);
  tv.settle();
  const heard: unknown[] = [];
  tv.engine.watch(tv.page, (holder) => heard.push(holder));
  tv.remove('a');
  // The page still remembers a. Uncovering it looks for a, finds that it cannot take focus and
  // queues null, which is a change to tell although nobody had focus before.
  tv.engine.setRoutes([tv.page]);
  tv.settle();
  expect(heard).toEqual([null]);
});

test('who watches a screen that nothing has the focus on, as on a phone, hears nothing of what covers it', () => {
  const phone = new StandInTv([tile('a')]);
  const heard: unknown[] = [];
  phone.engine.watch(phone.page, (holder) => heard.push(holder));
  const menu = new FocusRoot('modal');
  phone.engine.setRoutes([phone.page]);
  phone.engine.openModal(menu);
  phone.engine.closeModal(menu);
  phone.engine.setRoutes([phone.page, new FocusRoot('route')]);
  phone.engine.setRoutes([phone.page]);
  // Nothing was ever remembered on the page, so there is nobody to restore, no change is queued
  // and no watcher is called.
  phone.settle();
  expect(heard).toEqual([]);
});

test('a modal takes the keys and gives focus back where it was, or where it was asked for meanwhile', () => {
  const tv = new StandInTv([tile('a'), tile('b', 120)]).focus('a');
  const modal = new FocusRoot('modal');
  tv.add([tile('yes'), tile('no', 120)], modal);
  tv.engine.openModal(modal);
  tv.settle();
  tv.focus('yes').press('right', 'right');
  expect(tv.focused).toBe('no');
  tv.engine.closeModal(modal);
  tv.settle();
  expect(tv.focused).toBe('a');

  const second = new FocusRoot('modal');
  tv.add([tile('entry')], second);
  // Its root is not live yet, so the request is merely remembered there; openModal then restores
  // it.
  tv.focus('entry');
  expect(tv.focused, 'a layer that is not there yet').toBe('a');
  tv.engine.openModal(second);
  expect(tv.focused).toBe('entry');
  tv.remove('entry');
  // b is covered, so it replaces a as the element that the page remembers, and gets focus when the
  // modal closes.
  tv.focus('b');
  expect(tv.focused).toBe(null);
  tv.engine.closeModal(second);
  tv.settle();
  expect(tv.focused).toBe('b');
});

test('a menu that takes its own tile away leaves focus to the screen, not to the mini player', () => {
  const tv = new StandInTv([tile('a'), tile('b', 120)]);
  tv.engine.setRoutes([tv.page]);
  tv.add([tile('stop', 500)], new FocusRoot('beside'));
  tv.focus('stop').focus('b');
  const menu = new FocusRoot('modal');
  tv.add([tile('remove')], menu);
  tv.engine.openModal(menu);
  tv.focus('remove').remove('b');
  // The page had focus later than stop, so it is sorted first and the root beside it is dropped
  // from the choice. With b gone, that leaves null.
  tv.engine.closeModal(menu);
  tv.settle();
  expect(tv.focused).toBe(null);

  // A mini player that closes under the menu gives it back all the same.
  tv.focus('a').focus('stop').engine.openModal(menu);
  // This time the root beside had focus last and is sorted first, which keeps both roots in the
  // choice. As stop is gone, a is next.
  tv.remove('stop');
  tv.engine.closeModal(menu);
  tv.settle();
  expect(tv.focused).toBe('a');
});

test('going back gives the same tile focus in the same turn; a pushed route leaves focus nowhere', () => {
  const home = new FocusRoot('route');
  const details = new FocusRoot('route');
  const tv = new StandInTv([tile('a'), tile('b', 120)], home);
  tv.engine.setRoutes([home]);
  tv.focus('b');
  tv.engine.setRoutes([home, details]);
  tv.settle();
  expect(tv.focused).toBe(null);
  // Nothing settles after this: restoring and telling happen inside setRoutes.
  tv.engine.setRoutes([home]);
  expect(tv.focused).toBe('b');
});

test('a closed mini player hands focus back to the screen below it', () => {
  const home = new FocusRoot('route');
  const tv = new StandInTv([tile('a')], home);
  tv.engine.setRoutes([home]);
  tv.add([tile('stop', 500), tile('full', 600)], new FocusRoot('beside'));
  // After stop is lost, the engine looks for focusable elements left in the same root. It finds
  // full and restores nothing; when full goes too, the route gets focus back.
  tv.focus('a').focus('stop').remove('stop');
  expect(tv.focused, 'another control is left').toBe(null);
  tv.focus('full').remove('full');
  expect(tv.focused).toBe('a');
});

test('of several elements that prefer focus the first on the page has it; the holder is told once more', () => {
  const tv = new StandInTv([tile('a'), tile('b', 120), tile('c', 240)]).focus('a');
  for (const name of ['c', 'b']) tv.change(name, { preferred: true });
  for (const name of ['c', 'b']) tv.engine.requestPreferred(tv.node(name));
  tv.settle();
  // c asked first but is told nothing, as the wishes are weighed together. The first entry is left
  // from the focus on a at the start.
  expect([tv.focused, tv.told()]).toEqual(['b', 'a focus, a blur, b focus']);
  tv.engine.requestPreferred(tv.node('b'));
  tv.settle();
  expect(tv.told()).toBe('b focus');
});

test('a wish that is taken back has been made, and gives way to one that stands', () => {
  const tv = new StandInTv([tile('a'), tile('b', 120)]);
  tv.engine.requestPreferred(tv.node('a'));
  // The wish was queued before this, and the queue is filtered by mounted and focusable, not by
  // `preferred`.
  tv.change('a', { preferred: false });
  expect(tv.focused).toBe('a');
  tv.focus('b');
  for (const name of ['a', 'b']) tv.engine.requestPreferred(tv.node(name));
  // By page order a would win and take focus from b; b keeps it because its `preferred` is set
  // when the two are weighed.
  tv.change('b', { preferred: true });
  expect(tv.focused).toBe('b');
});

test('a covered screen and the new one may prefer focus at once: each has its own when it is on top', () => {
  const home = new FocusRoot('route');
  const pin = new FocusRoot('route');
  const tv = new StandInTv([tile('a'), tile('b', 120)], home);
  tv.engine.setRoutes([home]);
  tv.focus('a').add([tile('digit', 300)], pin);
  tv.engine.setRoutes([home, pin]);
  for (const name of ['b', 'digit']) tv.change(name, { preferred: true });
  // Wishes are weighed for each covered root apart. That of b becomes what home remembers, in
  // place of a, and is restored when home is on top.
  for (const name of ['b', 'digit']) tv.engine.requestPreferred(tv.node(name));
  tv.settle();
  expect(tv.focused).toBe('digit');
  tv.remove('digit');
  tv.engine.setRoutes([home]);
  expect(tv.focused).toBe('b');
});

test('a new screen gives its first region focus, once, a frame after there is something in it', () => {
  const tv = new StandInTv([]);
  tv.frame();
  tv.add([guide('sidebar', [0, 0, 100, 500], { autoFocus: true }, [tile('home'), tile('films', 0, 70)])]);
  expect(tv.focused).toBe(null);
  expect(tv.frame().focused).toBe('home');
  tv.change('home', { focusable: false });
  // The page stopped waiting for a first focus when home got it, and the sidebar still counts as a
  // guide, so this one does not start the wait again.
  tv.add([guide('grid', [200, 0, 500, 500], { autoFocus: true }, [tile('film', 200)])]);
  expect(tv.frame().focused, 'a region that comes later never pulls').toBe(null);

  // The whole layout is exchanged: the screen begins anew.
  tv.remove('sidebar');
  tv.remove('grid');
  // With both guides removed the count is back at zero, and the next guide to mount makes the page
  // wait for focus anew.
  tv.add([guide('layout', [0, 0, 100, 500], { autoFocus: true }, [tile('start')])]);
  expect(tv.frame().focused).toBe('start');
});

test('a modal that came up together with its screen leaves the first focus to it', () => {
  const tv = new StandInTv([]);
  tv.engine.setRoutes([tv.page]);
  tv.add([guide('sidebar', [0, 0, 100, 500], { autoFocus: true }, [tile('home')])]);
  const offer = new FocusRoot('modal');
  tv.add([tile('agree')], offer);
  tv.engine.openModal(offer);
  // The covered page is passed over in this frame but goes on waiting. The modal has no guide, so
  // it gets no first focus either.
  expect(tv.frame().focused).toBe(null);
  tv.focus('agree').engine.closeModal(offer);
  // Nothing is remembered on the page, so returnFocus leaves focus nowhere and has the next frame
  // check for a first focus.
  tv.settle();
  expect(tv.frame().focused).toBe('home');
});

test('a screen that had focus before it had any region gives it to its first region once focus is nowhere', () => {
  const tv = new StandInTv([tile('welcome')]);
  tv.engine.setRoutes([tv.page]);
  tv.focus('welcome').remove('welcome');
  // welcome had ended the wait by taking focus; the first guide to mount starts it again.
  tv.add([guide('sidebar', [0, 0, 100, 500], { autoFocus: true }, [tile('home')])]);
  expect(tv.frame().focused).toBe('home');
});
