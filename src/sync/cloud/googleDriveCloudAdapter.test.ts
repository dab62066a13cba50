import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { connectDevice } from '../../../tests/cloud/connectDevice';
import { sourceWith } from '../../../tests/cloud/MemoryCloud';
import { type CloudServer, startCloudServer } from '../../../tests/cloud/startCloudServer';
import type { Misbehaviour } from '../../../tests/provider/misbehaviour';
import { webCrypto } from '../../native/syncCrypto/webCrypto';
import type { ProviderSyncEnvelope } from '../formats/ProviderSyncEnvelope';
import { decryptProviderSyncEnvelope, encryptProviderSyncEnvelope } from '../formats/providerSyncEncryption';
import { createProviderSyncSnapshot } from '../formats/providerSyncSnapshot';
import type { ProviderSyncCloudReadResult } from '../operations/ProviderSyncCloudAdapter';

const BACKUP = 'velmora-provider-sync-v4.json';
const OLDER = 'velmora-provider-sync.json';

const envelope = (revision = 1): ProviderSyncEnvelope => ({
  schemaVersion: 5,
  state: 'active',
  vaultId: 'vault',
  revision,
  parentRevision: revision === 1 ? null : revision - 1,
  parentMutationId: revision === 1 ? null : `change ${revision - 1}`,
  mutationId: `change ${revision}`,
  sourceDeviceId: 'living room',
  createdAt: '2026-02-01T18:00:00.000Z',
  ciphertext: 'Κρυφό',
  nonce: 'nonce',
  authenticationTag: 'tag',
});

const olderBackup = JSON.stringify({
  schemaVersion: 2,
  exportedAt: '2024-05-01T12:00:00.000Z',
  profiles: [{ id: 'p1', name: 'Anna', serverOrigin: 'https://tv.example.com', type: 'xtream' }],
  libraryCustomization: {},
  favorites: [],
  recentlyWatched: [],
});

let cloud: CloudServer;
beforeAll(async () => {
  cloud = await startCloudServer({ isQuick: true });
});
afterAll(() => cloud.close());
beforeEach(() => {
  cloud.behave();
  cloud.drive.clear();
  cloud.requests.length = 0;
});

function permitOf(read: ProviderSyncCloudReadResult) {
  if (!read.writePermit) throw new Error(`A read that was ${read.status} gives no permit`);
  return read.writePermit;
}

test('two devices write in turns, and the one that is late changes nothing', async () => {
  const { adapter } = connectDevice(cloud);
  const other = connectDevice(cloud).adapter;
  const empty = await adapter.read();
  expect(empty).toEqual({
    status: 'empty',
    writePermit: { readVersion: '{"current":"empty","legacy":"empty"}' },
  });

  const written = await adapter.write(envelope(1), permitOf(empty));
  expect(written).toEqual({ envelope: envelope(1), writePermit: written.writePermit });
  const seen = await other.read();
  expect(seen).toEqual({ status: 'success', envelope: envelope(1), writePermit: written.writePermit });

  await adapter.write(envelope(2), written.writePermit);
  const late = other.write({ ...envelope(2), mutationId: 'late' }, permitOf(seen));
  await expect(late).rejects.toThrow('Cloud revision changed after read');
  expect(cloud.drive.files.map(({ name, content }) => [name, JSON.parse(content)])).toEqual([
    [BACKUP, envelope(2)],
  ]);
});

test('a backup is opened once, however often it is found, and anew for another key or another change', async () => {
  const { adapter } = connectDevice(cloud);
  const other = connectDevice(cloud).adapter;
  const KEY = 'a1'.repeat(32);
  const decrypt = vi.fn(webCrypto.decrypt);

  async function write(revision: number) {
    const { ciphertext, nonce, authenticationTag, state, schemaVersion, ...lineage } = envelope(revision);
    const snapshot = createProviderSyncSnapshot({ ...sourceWith(), ...lineage, tombstones: [] });
    const sealed = await encryptProviderSyncEnvelope(snapshot, KEY, webCrypto);
    await other.write(sealed, permitOf(await other.read()));
  }
  async function open(key = KEY) {
    const read = await adapter.read();
    if (read.status !== 'success') throw new Error(`The read was ${read.status}`);
    return decryptProviderSyncEnvelope(read.envelope, key, { ...webCrypto, decrypt });
  }

  await write(1);
  expect((await open()).revision).toBe(1);
  expect((await open()).revision).toBe(1);
  expect(decrypt).toHaveBeenCalledTimes(1);
  await expect(open('b2'.repeat(32))).rejects.toThrow();
  await write(2);
  expect((await open()).revision).toBe(2);
  expect(decrypt).toHaveBeenCalledTimes(3);
});

test('a write that another device overtakes is no success', async () => {
  const { adapter } = connectDevice(cloud);
  const permit = permitOf(await adapter.read());
  const writing = adapter.write(envelope(), permit);
  cloud.misbehave({ match: 'alt=media', times: 1, body: JSON.stringify(envelope(7)) });
  await expect(writing).rejects.toThrow('Cloud write confirmation failed');
});

test('a new backup is there at once for every device, although searches learn of it late', async () => {
  cloud.drive.searchDelayMs = 60_000;
  const { adapter } = connectDevice(cloud);
  const { writePermit } = await adapter.write(envelope(), permitOf(await adapter.read()));
  for (const device of [adapter, connectDevice(cloud).adapter]) {
    expect(await device.read()).toEqual({ status: 'success', envelope: envelope(), writePermit });
  }
});

test('whatever becomes of the first try to make the backup, a second one makes no second file', async () => {
  cloud.drive.searchDelayMs = 60_000;
  const device = connectDevice(cloud);
  const permit = permitOf(await device.adapter.read());
  // The cloud gets it, and the device never learns of it.
  cloud.misbehave({ match: '/upload', times: 1, breakAfter: 5 });
  await expect(device.adapter.write(envelope(), permit)).rejects.toThrow();
  const [file] = cloud.drive.files;
  expect(device.ownBackupId).toBe(file?.id);

  // Nor does it look, as when the first try is still on its way.
  cloud.misbehave({ match: `/files/${file?.id}?`, times: 1, status: 404 });
  cloud.misbehave({ match: 'parents', times: 1, body: '{"files":[]}' });
  await expect(device.adapter.write({ ...envelope(), ciphertext: 'again' }, permit)).rejects.toThrow(
    'Cloud write confirmation failed',
  );
  // That is no change of somebody else, for which the key of this one would be given up.
  await expect(device.adapter.write(envelope(), permit)).rejects.toThrow('Cloud write confirmation failed');
  expect(cloud.drive.files).toEqual([file]);
  expect(await device.adapter.read()).toMatchObject({ status: 'success', envelope: envelope() });
});

test('an id that is of no use any more is replaced', async () => {
  const device = connectDevice(cloud);
  await device.adapter.write(envelope(), permitOf(await device.adapter.read()));
  const [file] = cloud.drive.files;
  cloud.drive.searchDelayMs = 400;
  await connectDevice(cloud).deleteBackup();
  // Searches find it for another moment, which is no empty cloud yet.
  expect(await device.adapter.read()).toEqual({ status: 'blocked', reason: 'network' });
  await expect.poll(async () => (await device.adapter.read()).status).toBe('empty');
  await device.adapter.write(envelope(), permitOf(await device.adapter.read()));
  expect(cloud.drive.files).toHaveLength(1);
  expect(cloud.drive.files).not.toEqual([file]);
});

test('of two backups that were made at the same moment all devices see the one written last, and only that stays', async () => {
  const [one, other] = [connectDevice(cloud), connectDevice(cloud)];
  const permits = await Promise.all([one.adapter.read(), other.adapter.read()]);
  await Promise.allSettled([
    one.adapter.write({ ...envelope(), vaultId: 'one' }, permitOf(permits[0])),
    other.adapter.write({ ...envelope(), vaultId: 'other' }, permitOf(permits[1])),
  ]);
  const [last, first] = cloud.drive.files;
  expect(first).toBeDefined();
  const readers = [one, other, connectDevice(cloud)];
  for (const { adapter } of readers) {
    expect(await adapter.read()).toMatchObject({ envelope: JSON.parse(last?.content ?? '') });
  }
  await one.adapter.write(envelope(8), permitOf(await one.adapter.read()));
  expect(cloud.drive.files.map(({ id, content }) => [id, JSON.parse(content)])).toEqual([
    [last?.id, envelope(8)],
  ]);
});

test('an older plain backup goes with the first write, unless somebody changed it meanwhile', async () => {
  const { adapter } = connectDevice(cloud);
  cloud.drive.add(OLDER, olderBackup);
  const older = await adapter.read();
  expect(older).toMatchObject({
    status: 'legacy',
    legacy: { profileFormat: 'descriptor', schemaVersion: 2 },
  });
  const { writePermit } = await adapter.write(envelope(1), permitOf(older));
  expect(cloud.drive.files.map(({ name }) => name)).toEqual([BACKUP]);

  cloud.drive.add(OLDER, olderBackup);
  const both = await adapter.read();
  expect(both.status).toBe('success');
  expect(permitOf(both)).not.toEqual(writePermit);
  cloud.misbehave({ match: 'alt=media', times: 1, change: () => cloud.drive.change(OLDER) });
  expect((await adapter.write(envelope(2), permitOf(both))).writePermit).toEqual(
    permitOf(await adapter.read()),
  );
  expect(cloud.drive.files).toHaveLength(2);
});

test('a failed read says what the person can do, and permits no write', async () => {
  const { adapter } = connectDevice(cloud);
  const lists = '/drive/v3/files?';
  const download = 'alt=media';
  const cases: [what: string, reason: string, rule: Misbehaviour | null, older?: string, current?: string][] =
    [
      ['the account refuses', 'accountUnavailable', { match: lists, status: 403 }],
      ['a token has expired', 'accountUnavailable', { match: lists, status: 401 }],
      ['the service is busy', 'network', { match: lists, status: 429 }],
      ['the service fails', 'network', { match: lists, status: 500, body: '<html>' }],
      ['nobody answers', 'network', { match: lists, hangUp: true }],
      ['the list breaks off', 'network', { match: lists, breakAfter: 5 }],
      ['something else answers', 'network', { match: lists, body: '<html>Welcome to the hotel</html>' }],
      ['the download breaks off', 'network', { match: download, breakAfter: 50 }, undefined, olderBackup],
      ['an older backup cannot be had now', 'network', { match: download, status: 503 }, olderBackup],
      ['the backup is cut', 'corruptPayload', { match: download, truncateAfter: 50 }, undefined, olderBackup],
      ['the backup is none', 'corruptPayload', null, undefined, '{"schemaVersion":4}'],
      ['the backup is of a later version', 'unsupportedFormat', null, undefined, '{"schemaVersion":6}'],
      ['an older backup is damaged', 'corruptPayload', null, '{"schemaVersion":2}'],
      ['an older backup is unknown', 'unsupportedFormat', null, '{"schemaVersion":3}'],
    ];
  for (const [what, reason, rule, older, current] of cases) {
    cloud.behave();
    cloud.drive.clear();
    if (older) cloud.drive.add(OLDER, older);
    if (current) cloud.drive.add(BACKUP, current);
    if (rule) cloud.misbehave(rule);
    expect(await adapter.read(), what).toEqual({ status: 'blocked', reason });
  }
});

test.each([
  ['userRateLimitExceeded', 'network'],
  ['accessNotConfigured', 'serviceNotEnabled'],
  ['domainPolicy', 'accountUnavailable'],
] as const)('a request that is refused with "%s" is told as "%s"', async (refusal, reason) => {
  const { adapter, pairing } = connectDevice(cloud);
  const permit = permitOf(await adapter.read());
  cloud.drive.refusal = refusal;
  expect(await adapter.read()).toEqual({ status: 'blocked', reason });
  await expect(pairing.begin('backup')).rejects.toMatchObject({ reason });
  if (reason !== 'accountUnavailable') {
    await expect(adapter.write(envelope(), permit)).rejects.toMatchObject({ reason });
  }
});

test('a token that the cloud refuses is replaced for the next operation', async () => {
  const { adapter } = connectDevice(cloud);
  await adapter.read();
  cloud.signIn.expireAccessTokens();
  expect(await adapter.read()).toEqual({ status: 'blocked', reason: 'accountUnavailable' });
  expect(await adapter.read()).toMatchObject({ status: 'empty' });
});

test('a backup that the cloud does not take is told apart from a failure that goes by', async () => {
  const { adapter } = connectDevice(cloud);
  const permit = permitOf(await adapter.read());
  const large = { ...envelope(), ciphertext: 'A'.repeat(5 * 1024 * 1024) };
  await expect(adapter.write(large, permit)).rejects.toMatchObject({ reason: 'payloadTooLarge' });
  cloud.misbehave({ match: '/upload', status: 503, body: '{"error":{"message":"Backend error"}}' });
  await expect(adapter.write(envelope(), permit)).rejects.toThrow('HTTP 503: Backend error');
  expect(cloud.drive.files).toEqual([]);
});

test('deleting the backup leaves other files alone', async () => {
  const { adapter, deleteBackup } = connectDevice(cloud);
  for (const name of [BACKUP, OLDER, 'another.json']) cloud.drive.add(name, '{}');
  await deleteBackup();
  expect(cloud.drive.files.map(({ name }) => name)).toEqual(['another.json']);
  expect((await adapter.read()).status).toBe('empty');
});
