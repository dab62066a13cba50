/*
 * Starts one quick cloud and registers hooks that reset it after each test and close it after the
 * last. The returned helpers share one list of devices, and the reset kills whatever is in it.
 */
import { afterAll, afterEach, expect, vi } from 'vitest';
import { pair, SyncedDevice } from './SyncedDevice';
import { startCloudServer } from './startCloudServer';

/** For the tests of one file: a cloud, and devices that end with each test. */
export async function openHousehold() {
  const cloud = await startCloudServer({ isQuick: true });
  const devices: SyncedDevice[] = [];
  afterEach(() => {
    // `splice(0)` empties the list as it hands the devices over, so the next test does not kill
    // them again.
    for (const device of devices.splice(0)) device.kill();
    cloud.drive.clear();
    cloud.behave();
  });
  afterAll(() => cloud.close());

  async function startDevice(...names: string[]): Promise<SyncedDevice> {
    const device = new SyncedDevice(cloud);
    devices.push(device);
    await device.start();
    // Providers are added only once the status has left "loading".
    await vi.waitFor(() => expect(device.status.kind).not.toBe('loading'));
    for (const name of names) await device.addProvider(name);
    return device;
  }

  /** So many devices in step: "Home" came from the first. */
  async function startMembers(): Promise<[SyncedDevice, SyncedDevice]>;
  async function startMembers(count: 3): Promise<[SyncedDevice, SyncedDevice, SyncedDevice]>;
  async function startMembers(count = 2): Promise<SyncedDevice[]> {
    const first = await startDevice('Home');
    await first.sync.enableProviderSync();
    const members = [first];
    // One at a time, and each with the first device, whose sync is already on.
    while (members.length < count) {
      const member = await startDevice();
      expect(await pair(member, first)).toMatchObject({ status: 'pairingSuccessful' });
      members.push(member);
    }
    return members;
  }

  return { cloud, startDevice, startMembers };
}
