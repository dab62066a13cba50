import { useSyncExternalStore } from 'react';
import { isTV } from '../core/device/runtimePlatform';
import { useSettings } from '../core/settings/SettingsProvider';
import { getStartupPromptsBusy, subscribeStartupPrompts } from '../state/startup/startupPrompts';
import { useIsFocused } from '../ui/ui';
import { WeatherLocationEditor } from './WeatherLocationEditor';

export interface WeatherOfferState {
  isTV: boolean;
  homeFocused: boolean;
  /** The library is there and the start-up checks are done. */
  ready: boolean;
  promptsBusy: boolean;
  /** The offer has had its answer, whatever that was. */
  handled: boolean;
}

export const shouldOfferWeatherSetup = (state: WeatherOfferState): boolean =>
  state.isTV && state.homeFocused && state.ready && !state.promptsBusy && !state.handled;

const doNothing = () => {};

/** Offers the weather once in the life of an installation, when nothing else wants an answer. */
export function WeatherStartupGate({ ready }: { ready: boolean }) {
  const { weatherPromptHandled: handled } = useSettings();
  const promptsBusy = useSyncExternalStore(subscribeStartupPrompts, getStartupPromptsBusy);
  const homeFocused = useIsFocused();
  const isOffered = shouldOfferWeatherSetup({ isTV, homeFocused, ready, promptsBusy, handled });
  return isOffered && <WeatherLocationEditor onClose={doNothing} />;
}
