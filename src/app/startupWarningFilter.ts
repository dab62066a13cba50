import { sanitizeError } from '../core/logging/redaction';

// The toolkit prints it once for each library that still asks for the old facility.
const DEPRECATION_NOTICE = 'InteractionManager has been deprecated';

interface FilterState {
  installed: boolean;
  originalWarn?: typeof console.warn;
}

declare global {
  var __velmoraStartupWarningFilterState: FilterState | undefined;
}

export function shouldSuppressStartupWarning([first]: readonly unknown[]): boolean {
  return typeof first === 'string' && first.includes(DEPRECATION_NOTICE);
}

/** Redacts every warning of the process, whoever prints it. Installs itself once, also when this module loads anew. */
export function initializeStartupWarningFilters(): void {
  globalThis.__velmoraStartupWarningFilterState ??= { installed: false };
  const state = globalThis.__velmoraStartupWarningFilterState;
  if (state.installed) return;
  const originalWarn = console.warn;
  console.warn = (...values: unknown[]) => {
    if (!shouldSuppressStartupWarning(values)) originalWarn(...values.map(sanitizeError));
  };
  Object.assign(state, { installed: true, originalWarn });
}
