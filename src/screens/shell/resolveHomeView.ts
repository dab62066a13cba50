export type HomeView = 'waiting' | 'welcome' | 'main';

/** A library with adult items shows itself only once there is a PIN; the PIN screen opens above the waiting view. */
export function resolveHomeView(state: {
  isInitializing: boolean;
  isLoading: boolean;
  hasProfile: boolean;
  hasPin: boolean;
  hasAdultContent: boolean;
}): HomeView {
  if (state.isInitializing || (state.isLoading && !state.hasProfile)) return 'waiting';
  if (!state.hasProfile) return 'welcome';
  return state.hasPin || !state.hasAdultContent ? 'main' : 'waiting';
}
