import { AppScreen } from '../../tv/frames/AppScreen';
import { TvScreenShell } from '../../tv/kit';
import { HomeScreenBase } from './HomeScreenBase';

/** The screen that the app starts with, on every device. */
export function HomeScreenTV() {
  return (
    <AppScreen edges={[]} tvSafePadding={false}>
      <TvScreenShell overscanSafe={false}>
        <HomeScreenBase surface="tv" />
      </TvScreenShell>
    </AppScreen>
  );
}
