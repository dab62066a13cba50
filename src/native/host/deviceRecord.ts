import type { DeviceFacts } from '../deviceFacts';

/** The device's facts as the host sends them: the same, without functions. */
export interface DeviceRecord extends Omit<DeviceFacts, 'viewConstants' | 'timeZone' | 'locales'> {
  views: Record<string, Record<string, unknown>>;
  timeZone?: string;
  locales: { languageCode?: string; languageTag?: string }[];
}

export function createDeviceFacts({ views, timeZone, locales, ...facts }: DeviceRecord): DeviceFacts {
  return {
    ...facts,
    viewConstants: (viewName) => (Object.hasOwn(views, viewName) ? views[viewName] : undefined),
    timeZone: () => timeZone,
    locales: () => locales,
  };
}
