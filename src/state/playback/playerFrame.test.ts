import { expect, test } from 'vitest';
import { getPlayerFrame } from './playerFrame';

const insets = { top: 0, right: 0, bottom: 0, left: 0 };

test.each([
  [
    'a television',
    true,
    { width: 1920, height: 1080, insets },
    { left: 1408, top: 778, width: 480, height: 270 },
  ],
  [
    'a small one',
    true,
    { width: 960, height: 540, insets },
    { left: 688, top: 373, width: 240, height: 135 },
  ],
  ['a phone', false, { width: 360, height: 800, insets }, { left: 24, top: 604, width: 320, height: 180 }],
  [
    'a phone with a notch, lying',
    false,
    { width: 320, height: 400, insets: { ...insets, left: 40, bottom: 20 } },
    { left: 56, top: 224.5, width: 248, height: 139.5 },
  ],
])('the small player on %s', (_, isTV, facts, frame) => {
  expect(getPlayerFrame('mini', isTV, facts)).toEqual(frame);
});
