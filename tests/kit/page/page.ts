import { androidTv } from '../../androidTv';
import { installShellDevice } from '../../stage/installShellDevice';

const wishes = new URLSearchParams(location.search);
const isPhone = wishes.has('phone');
const languageTag = wishes.get('language') ?? 'en-US';
installShellDevice(
  androidTv({
    locales: () => [{ languageTag }],
    ...(isPhone && { isTV: false, isAndroidTV: false, raw: {} }),
  }),
  // Phones that can send a stream to another screen have these.
  {
    airPlayRoutePicker: { RoutePicker: () => null },
    castSender: { CastButton: () => null, useCastClient: () => null },
  },
);

const { loadTypeface } = await import('../../../src/ui/typeface');
await loadTypeface();
const { registerRoot } = await import('../../../src/ui/registerRoot');
const { Page } = wishes.has('player')
  ? { Page: (await import('./player/PlayerPage')).PlayerPage }
  : { Page: (await import('./KitPage')).KitPage };
registerRoot(Page);
