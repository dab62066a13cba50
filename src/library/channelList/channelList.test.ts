import { expect, test } from 'vitest';
import {
  resolveChannelListBackAction,
  resolveChannelListFocusedChannelId,
  shouldFastScrollHandleChannelListMove,
} from './channelListDecisions';

test('back closes the dialog, then shows the categories, then leaves', () => {
  const back = (unlockMode: string | null, isCompactLayout: boolean, showCategories: boolean) =>
    resolveChannelListBackAction({ unlockMode, isCompactLayout, showCategories });
  expect([
    back('c', true, false),
    back(null, true, false),
    back(null, true, true),
    back(null, false, false),
  ]).toEqual(['closeUnlockDialog', 'showCategories', 'bubble', 'bubble']);
});

test('focus goes to a channel that is in the list', () => {
  const channelIds = ['a', 'b'];
  expect([
    resolveChannelListFocusedChannelId({ channelIds, preferredFocusChannelId: 'x', currentStreamId: 'b' }),
    resolveChannelListFocusedChannelId({ channelIds, currentFocusedChannelId: 'x' }),
    resolveChannelListFocusedChannelId({ channelIds: [], currentFocusedChannelId: 'x' }),
  ]).toEqual(['b', 'a', null]);
});

test('the header takes the step up from the first row', () => {
  const step = (direction: 'up' | 'down', currentIndex: number, headerHandoverEnabled = true) =>
    shouldFastScrollHandleChannelListMove({ headerHandoverEnabled, direction, currentIndex, targetIndex: 0 });
  expect([step('up', 0), step('up', 1), step('down', 0), step('up', 0, false)]).toEqual([
    false,
    true,
    true,
    true,
  ]);
});
