import { logger } from '../core/logging/logger';
import { cryptoService } from '../native/crypto';
import { registerRoot } from '../ui/registerRoot';
import { takeTelevisionLook } from '../ui/televisionLook';
import { loadTypeface } from '../ui/typeface';
import { initializeStartupWarningFilters } from './startupWarningFilter';

// Before the rest loads, so that what it prints meanwhile is redacted as well.
initializeStartupWarningFilters();
cryptoService.setBcryptRandomFallback((count) => Array.from(cryptoService.randomBytes(count)));

takeTelevisionLook();
const typeface = loadTypeface().catch((error) => logger.warn('[Start] The typeface did not load', error));
const { App } = await import('./App');
await typeface;
registerRoot(App);
