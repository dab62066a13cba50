import { expect, test } from 'vitest';
import { type HomeView, resolveHomeView } from './resolveHomeView';

const loaded = {
  isInitializing: false,
  isLoading: false,
  hasProfile: true,
  hasPin: false,
  hasAdultContent: false,
};
test.each<[Partial<typeof loaded>, HomeView]>([
  [{ isInitializing: true, hasProfile: false }, 'waiting'],
  [{ isLoading: true, hasProfile: false }, 'waiting'],
  [{ hasProfile: false }, 'welcome'],
  [{ isLoading: true }, 'main'],
  [{ hasAdultContent: true }, 'waiting'],
  [{ hasAdultContent: true, hasPin: true }, 'main'],
])('with %o home shows: %s', (state, view) => {
  expect(resolveHomeView({ ...loaded, ...state })).toBe(view);
});
