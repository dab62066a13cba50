import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { connectDevice } from '../../../tests/cloud/connectDevice';
import { type CloudServer, startCloudServer } from '../../../tests/cloud/startCloudServer';
import type { Misbehaviour } from '../../../tests/provider/misbehaviour';
import type { ProviderSyncEnvelope } from '../formats/ProviderSyncEnvelope';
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
  cloud = await startCloudServer();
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

test('a write that another device overtakes is no success', async () => {
  const { adapter } = connectDevice(cloud);
  const permit = permitOf(await adapter.read());
  const writing = adapter.write(envelope(), permit);
  cloud.misbehave({ match: 'alt=media', times: 1, body: JSON.stringify(envelope(7)) });
  await expect(writing).rejects.toThrow('Cloud write confirmation failed');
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
