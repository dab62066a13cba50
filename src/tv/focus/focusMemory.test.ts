/*
 * Checks what the focus memory keeps and in which order the resolvers fall back when a remembered
 * place is no longer shown. Tests write through the remember functions and read through the
 * resolvers or the memory's own fields. All but the session test work on a fresh memory made
 * before each test; that one uses the memory shared through getTvFocusMemory and ends its
 * sessions, which empties it again.
 */
import { beforeEach, expect, test } from 'vitest';
import {
  rememberTvBrowseNativeFocusTarget,
  rememberTvFocusedChannel,
  rememberTvFocusedElement,
  rememberTvFocusedEpg,
  rememberTvPlayedChannel,
  rememberTvRestoreFocusTarget,
} from './rememberTvFocus';
import {
  resolveTvChannelFocusTarget,
  resolveTvEpgFocusTarget,
  resolveTvFocusTargetForScreen,
  resolveTvListFocusTarget,
} from './resolveTvFocus';
import {
  beginTvFocusSession,
  createTvFocusMemory,
  endTvFocusSession,
  getTvFocusMemory,
  type TvFocusMemory,
} from './TvFocusMemory';

let memory: TvFocusMemory;
beforeEach(() => {
  memory = createTvFocusMemory();
});

test('a channel list returns to what was asked for, played, focused, or to its first channel', () => {
  // The category is asked for with blanks around it and remembered without them, so the lookup has
  // to trim.
  const resolve = (available: string[], explicitChannelId?: string) => {
    const options = { memory, categoryId: ' news ', explicitChannelId, availableChannelIds: available };
    const { channelId, reason, shouldScrollToItem } = resolveTvChannelFocusTarget(options);
    return [channelId, reason, shouldScrollToItem];
  };
  rememberTvFocusedChannel(memory, 'news', ' two ');
  rememberTvFocusedChannel(memory, ' ', 'lost');
  // Played in 'sport', yet expected below for 'news' too: the last played channel outranks the one
  // focused in the category. Playing it also moves both category fields to 'sport'.
  rememberTvPlayedChannel(memory, 'three', 'sport');
  // Each following line takes the previous winner off the list, so the next reason in the order
  // has to show.
  expect(resolve(['one', 'two', 'three', 'four'], ' four ')).toEqual(['four', 'explicit', true]);
  expect(resolve(['one', 'two', 'three'], 'four')).toEqual(['three', 'lastPlayed', true]);
  expect(resolve(['one', 'two'])).toEqual(['two', 'lastFocusedInCategory', true]);
  expect(resolve(['one'])).toEqual(['one', 'firstVisible', true]);
  expect(resolve([])).toEqual([null, 'none', false]);
  expect([memory.lastFocusedCategoryId, memory.lastOpenedCategoryId]).toEqual(['sport', 'sport']);
});

test('a screen returns to its element while it is shown', () => {
  const resolve = (...availableFocusTargets: string[]) =>
    resolveTvListFocusTarget({ memory, screenId: 'movies', availableFocusTargets }).reason;
  rememberTvFocusedElement(memory, 'movies', 'b');
  expect([resolve('a', 'b'), resolve('a'), resolve()]).toEqual(['remembered', 'firstVisible', 'none']);
  // Nothing was remembered for 'series', so the fallback is used, trimmed.
  expect(resolveTvFocusTargetForScreen({ memory, screenId: 'series', fallbackFocusTarget: ' c ' })).toEqual({
    screenId: 'series',
    focusTarget: 'c',
    reason: 'fallback',
  });
});

test('the guide tells a channel from its programme, though both hold colons', () => {
  // Cutting at a colon can't tell where this channel ends and the programme begins. The expected
  // split only follows from comparing the name with the available channel ids.
  const channel = 'home:live:7';
  const programme = '1000:2000:News: late';
  const resolve = (explicitFocusTarget: string | null, ...availableChannelIds: string[]) => {
    const options = { memory, explicitFocusTarget, currentChannelId: 'home:live:8', availableChannelIds };
    const { channelId, programId, focusTarget, reason } = resolveTvEpgFocusTarget(options);
    return [channelId, programId, focusTarget, reason];
  };
  const asked = (name: string) => resolve(name, 'home:live:1', channel, 'plain');
  const cell = [channel, programme, `program:${channel}:${programme}`, 'explicit'];
  expect(asked(`program:${channel}:${programme}`)).toEqual(cell);
  expect(asked(`epg-program:${channel}:${programme}`)).toEqual(cell);
  // A missing or empty programme part leads to the channel's own cell, with null for the
  // programme.
  for (const name of [channel, `epg-channel:${channel}`, `program:${channel}:`, `program:${channel}`])
    expect(asked(name)).toEqual([channel, null, `channel:${channel}`, 'explicit']);
  expect(asked('program:plain:1:2:x').slice(0, 2)).toEqual(['plain', '1:2:x']);

  rememberTvFocusedEpg(memory, 'a:b', 'c:d');
  expect(resolve(null, 'home:live:8', 'a:b')).toEqual(['a:b', 'c:d', 'program:a:b:c:d', 'remembered']);
  // Remembering the channel without a programme has to drop 'c:d' from the call before.
  rememberTvFocusedEpg(memory, 'a:b');
  expect(resolve(null, 'a:b')).toEqual(['a:b', null, 'channel:a:b', 'remembered']);
  expect(resolve(null, 'x', 'home:live:8')).toEqual([
    'home:live:8',
    null,
    'channel:home:live:8',
    'currentChannel',
  ]);
  // Neither the name asked for, nor the remembered 'a:b', nor the current channel is available, so
  // the first one is taken.
  expect(resolve('gone', 'x')).toEqual(['x', null, 'channel:x', 'firstVisible']);
  expect(resolve('gone')).toEqual([null, null, null, 'none']);
});

test('what has no value is forgotten or ignored', () => {
  rememberTvRestoreFocusTarget(memory, 'tile', 'category');
  // Leaving out the last argument clears the 'category' stored one line earlier.
  rememberTvRestoreFocusTarget(memory, 'tile');
  rememberTvBrowseNativeFocusTarget(memory, 12);
  // Zero, negative numbers, fractions, text and undefined are no usable tags, and none of them may
  // replace the 12.
  for (const tag of [0, -1, 1.5, '7', undefined]) rememberTvBrowseNativeFocusTarget(memory, tag);
  expect(memory).toEqual({
    ...createTvFocusMemory(),
    restoreFocusTarget: 'tile',
    lastBrowseNativeFocusTarget: 12,
  });
});

test('only the newest session ends the memory, and holders of it see that', () => {
  // Taken before any session begins, so the last checks only pass if ending a session empties this
  // very object instead of putting another in its place.
  const held = getTvFocusMemory();
  const first = beginTvFocusSession();
  const second = beginTvFocusSession();
  rememberTvPlayedChannel(held, 'one', 'news');
  // A newer session has begun, so ending the older one must leave the memory alone.
  endTvFocusSession(first);
  expect(getTvFocusMemory().lastPlayedChannelId).toBe('one');
  endTvFocusSession(second);
  expect(held).toEqual(createTvFocusMemory());
  // The numbering starts over once the newest session has ended.
  expect(beginTvFocusSession()).toBe(1);
});
