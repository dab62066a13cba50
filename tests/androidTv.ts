import { describeDevice } from '../host/device/describeDevice';
import type { DeviceFacts } from '../src/native/deviceFacts';
import { createDeviceFacts } from '../src/native/host/deviceRecord';

/** The TV set that the host describes, at a fixed place, with what a test wants to differ. */
export function androidTv(overrides: Partial<DeviceFacts> = {}): DeviceFacts {
  const device = describeDevice('tv', 'en-US');
  const raw = { ...device.raw, width: 1920, height: 1080 };
  return { ...createDeviceFacts({ ...device, raw, timeZone: 'Europe/Berlin' }), ...overrides };
}
