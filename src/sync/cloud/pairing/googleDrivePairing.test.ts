import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { type CloudDevice, connectDevice } from '../../../../tests/cloud/connectDevice';
import { type CloudServer, startCloudServer } from '../../../../tests/cloud/startCloudServer';

const BACKUP = 'the backup that both see';
const vault = { vaultId: 'vault-1', vaultKey: 'AB'.repeat(32) };

let time = Date.parse('2026-02-01T18:00:00.000Z');
const now = () => time;
let cloud: CloudServer;
let television: CloudDevice;
let phone: CloudDevice;

beforeAll(async () => {
  cloud = await startCloudServer({ now, isQuick: true });
});
afterAll(() => cloud.close());
beforeEach(() => {
  cloud.behave();
  cloud.drive.clear();
  television = connectDevice(cloud, now);
  phone = connectDevice(cloud, now);
});

const fileOf = (sessionId: string, kind: string) => `velmora-provider-pairing-v1-${sessionId}-${kind}.json`;
const because = (reason: string) => ({ message: 'Provider sync pairing blocked', reason });
const wrongCode = (code: string) => String((Number(code) + 1) % 100_000_000).padStart(8, '0');

test('the key comes over with the code, and nothing is left in the cloud', async () => {
  const { sessionId, code, expiresAt } = await television.pairing.begin(BACKUP);
  expect(code).toMatch(/^\d{8}$/);
  const complete = () => television.pairing.complete(sessionId, BACKUP);
  expect(await complete()).toEqual({ status: 'pending', sessionId, expiresAt });

  const typed = `${code.slice(0, 4)} ${code.slice(4)}`;
  const approved = { status: 'approved', sessionId, expiresAt };
  expect(await phone.pairing.approve(typed, vault, BACKUP)).toEqual(approved);
  const files = cloud.drive.files.map(({ content }) => content);
  expect(files.join().toLowerCase()).not.toMatch(new RegExp(`${code}|${'ab'.repeat(32)}`));
  // Whoever presses twice does no harm.
  expect(await phone.pairing.approve(code, vault, BACKUP)).toEqual(approved);
  expect(cloud.drive.files.map(({ content }) => content)).toEqual(files);

  expect(await complete()).toEqual({
    status: 'success',
    sessionId,
    vaultId: 'vault-1',
    vaultKey: 'ab'.repeat(32),
    expectedRemoteIdentity: BACKUP,
  });
  await television.pairing.cleanup(sessionId);
  expect(cloud.drive.files).toEqual([]);
  expect(television.pairingRecord).toBeNull();
});

test('the key comes over although searches learn late of what the devices leave, and whoever presses again leaves no more', async () => {
  cloud.drive.searchDelayMs = 60_000;
  const { sessionId, code } = await television.pairing.begin(BACKUP);
  cloud.misbehave({ match: '/upload', times: 1, breakAfter: 5 });
  await expect(phone.pairing.approve(code, vault, BACKUP)).rejects.toMatchObject(because('network'));
  expect(await phone.pairing.approve(code, vault, BACKUP)).toMatchObject({ status: 'approved' });
  expect(cloud.drive.files).toHaveLength(2);
  expect(await television.pairing.complete(sessionId, BACKUP)).toMatchObject({ status: 'success' });
  await television.pairing.cleanup(sessionId);
  expect(cloud.drive.files).toEqual([]);
});

test('a code waits for its request to be found, and one that was deleted is in nobody’s way', async () => {
  const earlier = await television.pairing.begin(BACKUP);
  await television.pairing.cancel(earlier.sessionId);
  cloud.misbehave({ match: 'parents', times: 2, body: '{"files":[]}' });
  cloud.drive.searchDelayMs = 400;
  const { code } = await television.pairing.begin(BACKUP);
  expect(await phone.pairing.approve(code, vault, BACKUP)).toMatchObject({ status: 'approved' });
});

test('without room in the cloud there is no code, and the account is not to blame', async () => {
  cloud.drive.isFull = true;
  await expect(television.pairing.begin(BACKUP)).rejects.toMatchObject(because('quotaBlocked'));
  cloud.drive.isFull = false;
  expect(await television.pairing.begin(BACKUP)).toMatchObject({ code: expect.any(String) });
});

test('five wrong codes lock the approval for a minute', async () => {
  const { code } = await television.pairing.begin(BACKUP);
  const approve = (typed: string) => phone.pairing.approve(typed, vault, BACKUP);
  await expect(approve('1234567')).rejects.toMatchObject(because('pairingFailed'));
  for (let attempt = 0; attempt < 5; attempt += 1) {
    await expect(approve(wrongCode(code))).rejects.toMatchObject(because('pairingFailed'));
  }
  cloud.requests.length = 0;
  time += 59_999;
  await expect(approve(code)).rejects.toMatchObject(because('tooManyAttempts'));
  expect(cloud.requests).toEqual([]);
  time += 1;
  expect(await approve(code)).toMatchObject({ status: 'approved' });
});

test('a code holds for one backup, for five minutes, and between clocks that agree', async () => {
  const { sessionId, code, expiresAt } = await television.pairing.begin(BACKUP);
  await expect(phone.pairing.approve(code, vault, 'another')).rejects.toMatchObject(
    because('differentBackup'),
  );
  await expect(television.pairing.complete(sessionId, 'another')).rejects.toMatchObject(
    because('differentBackup'),
  );
  const behindBy = (ms: number) => connectDevice(cloud, () => time - ms).pairing.approve(code, vault, BACKUP);
  await expect(behindBy(300_001)).rejects.toMatchObject(because('pairingFailed'));
  expect(await behindBy(300_000)).toMatchObject({ status: 'approved' });
  time = expiresAt;
  await expect(phone.pairing.approve(code, vault, BACKUP)).rejects.toMatchObject(because('pairingExpired'));
  await expect(television.pairing.complete(sessionId, BACKUP)).rejects.toMatchObject(
    because('pairingExpired'),
  );
  await television.pairing.cleanup();
  expect(cloud.drive.files).toEqual([]);
});

test('whatever somebody changed in the cloud hands over no key', async () => {
  type Change = (file: Record<string, unknown>) => object;
  const cases: [what: string, kind: string, change: Change][] = [
    [
      'another public key',
      'request',
      (file) => ({ ...file, publicKey: `${file.publicKey}`.replace(/.{8}$/, 'AAAAAAA=') }),
    ],
    ['another order', 'request', ({ version, ...rest }) => ({ ...rest, version })],
    ['no request', 'request', () => ({})],
    ['an answer to another request', 'approval', (file) => ({ ...file, requestHash: '0'.repeat(64) })],
    ['a longer life', 'approval', (file) => ({ ...file, expiresAt: Number(file.expiresAt) + 1 })],
    [
      'a message that was altered',
      'approval',
      (file) => ({ ...file, sealed: { ...(file.sealed as object), nonce: 'AAAAAAAAAAAAAAAA' } }),
    ],
  ];
  for (const [what, kind, change] of cases) {
    const { sessionId, code } = await television.pairing.begin(BACKUP);
    await phone.pairing.approve(code, vault, BACKUP);
    const name = fileOf(sessionId, kind);
    cloud.drive.change(name, JSON.stringify(change(JSON.parse(cloud.drive.read(name) ?? ''))));
    await expect(television.pairing.complete(sessionId, BACKUP), what).rejects.toThrow(/pairing/);
  }
  // A second file of the name, or one that no app makes.
  for (const stray of [null, 'A'.repeat(32)]) {
    cloud.drive.clear();
    const { sessionId, code } = await television.pairing.begin(BACKUP);
    const approve = () => phone.pairing.approve(code, vault, BACKUP);
    await approve();
    cloud.drive.add(fileOf(stray ?? sessionId, 'request'), '{}');
    await expect(approve()).rejects.toMatchObject(because('pairingFailed'));
  }
});

test('cancelling ends a completion that is under way, and the next session starts clean', async () => {
  const { sessionId, code } = await television.pairing.begin(BACKUP);
  await phone.pairing.approve(code, vault, BACKUP);
  cloud.misbehave({ match: 'alt=media', delayMs: 50 });
  const completion = television.pairing.complete(sessionId, BACKUP);
  await expect(television.pairing.complete(sessionId, BACKUP)).rejects.toMatchObject(
    because('pairingFailed'),
  );
  await Promise.all([
    television.pairing.cancel(sessionId),
    expect(completion).rejects.toMatchObject(because('pairingFailed')),
  ]);
  expect(cloud.drive.files).toEqual([]);
  await expect(television.pairing.complete(sessionId, BACKUP)).rejects.toMatchObject(
    because('pairingFailed'),
  );

  await television.pairing.begin(BACKUP);
  const last = await television.pairing.begin(BACKUP);
  expect(cloud.drive.files.map(({ name }) => name)).toEqual([fileOf(last.sessionId, 'request')]);
});

test('a network that fails now and then does not end the pairing', async () => {
  const { sessionId, code } = await television.pairing.begin(BACKUP);
  const complete = () => television.pairing.complete(sessionId, BACKUP);
  const failures = [{ hangUp: true }, { breakAfter: 5 }, { status: 503 }];
  for (const failure of failures) {
    cloud.misbehave({ match: '/files', ...failure });
    await expect(complete()).rejects.toMatchObject(because('network'));
    cloud.behave();
  }
  cloud.signIn.expireAccessTokens();
  await expect(complete()).rejects.toMatchObject(because('accountUnavailable'));
  await phone.pairing.approve(code, vault, BACKUP).catch(() => phone.pairing.approve(code, vault, BACKUP));
  expect(await complete()).toMatchObject({ status: 'success' });
});

test('files that could not be deleted are deleted later, and their list has an end', async () => {
  const { sessionId } = await television.pairing.begin(BACKUP);
  cloud.misbehave({ match: '/files', status: 500 });
  await television.pairing.cancel(sessionId);
  expect(JSON.parse(television.pairingRecord ?? '')).toEqual({ pendingCleanup: [sessionId] });
  cloud.behave();
  await television.pairing.cleanup();
  expect([television.pairingRecord, cloud.drive.files]).toEqual([null, []]);

  const pendingCleanup = Array.from({ length: 32 }, (_, index) => index.toString(16).padStart(32, '0'));
  television.pairingRecord = JSON.stringify({ pendingCleanup });
  cloud.misbehave({ match: '/files', status: 500 });
  await expect(television.pairing.begin(BACKUP)).rejects.toMatchObject(because('localCommit'));
  television.pairingRecord = '{"privateKey":"A"}';
  await expect(television.pairing.begin(BACKUP)).rejects.toMatchObject(because('localCommit'));
});
