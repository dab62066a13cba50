import { installNativeModules } from '../../../src/native/nativeModules';
import { androidTv } from '../../androidTv';

const isPhone = new URLSearchParams(location.search).has('phone');
installNativeModules({ deviceFacts: androidTv(isPhone ? { isTV: false, isAndroidTV: false, raw: {} } : {}) });

const { loadTypeface } = await import('../../../src/ui/typeface');
await loadTypeface();
const { registerRoot } = await import('../../../src/ui/registerRoot');
const { KitPage } = await import('./KitPage');
registerRoot(KitPage);
