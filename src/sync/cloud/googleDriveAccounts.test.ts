import { expect, test } from 'vitest';
import { startCloudServer } from '../../../tests/cloud/startCloudServer';
import {
  clearGoogleProviderSyncTokens,
  writeGoogleProviderSyncTokens,
} from '../../core/storage/googleProviderSyncTokens';
import { httpClient } from '../../native/httpClient';
import { createGoogleDriveDeviceAccount } from './createGoogleDriveDeviceAccount';
import { createGoogleDriveMobileAccount } from './createGoogleDriveMobileAccount';
import { createGoogleDriveProviderSyncRuntime } from './createGoogleDriveProviderSyncRuntime';
import type { GoogleDriveAccount } from './GoogleDriveAccount';

/** A runtime whose requests go nowhere: only the account counts. */
const runtimeOf = (account: GoogleDriveAccount) =>
  createGoogleDriveProviderSyncRuntime({
    httpClient,
    drive: 'http://127.0.0.1:1',
    account,
    ownBackupId: null as never,
    pairing: { crypto: null, store: null as never, now: Date.now },
  });

test.each([
  ['E_GOOGLE_AUTH_REQUIRED', 'disconnected', 'accountUnavailable'],
  ['E_GOOGLE_SCOPE_DENIED', 'disconnected', 'accountUnavailable'],
  ['E_GOOGLE_AUTH_CANCELLED', 'disconnected', 'accountUnavailable'],
  ['E_GOOGLE_PLAY_SERVICES', 'unavailable', 'unavailable'],
  ['E_GOOGLE_AUTH_UNAVAILABLE', 'unavailable', 'unavailable'],
  [undefined, 'temporarilyUnavailable', 'network'],
])('a sign-in that fails with %s shows as "%s"', async (code, state, reason) => {
  const authorize = async () => {
    throw Object.assign(new Error('The socket was disconnected'), { code });
  };
  const { adapter, getConnectionState } = runtimeOf(
    createGoogleDriveMobileAccount({ authorize, async clearToken() {}, async disconnect() {} }),
  );
  expect(await getConnectionState()).toBe(state);
  expect(await adapter.read()).toEqual({ status: 'blocked', reason });
});

test('a device without a way to sign in offers none', async () => {
  const runtime = runtimeOf(createGoogleDriveMobileAccount(null));
  expect(await runtime.getConnectionState()).toBe('unavailable');
  expect(await runtime.adapter.read()).toEqual({ status: 'blocked', reason: 'unavailable' });
  expect(Object.keys(runtime)).not.toContain('authorize');
  expect(Object.keys(runtime)).not.toContain('pairing');

  const withoutClient = runtimeOf(
    createGoogleDriveDeviceAccount({
      client: { id: '1-a.apps.example.com', secret: 'any' },
      httpClient,
      tokens: '',
      now: Date.now,
    }),
  );
  expect(await withoutClient.getConnectionState()).toBe('misconfigured');
  expect(await withoutClient.adapter.read()).toEqual({ status: 'blocked', reason: 'unavailable' });
});

test('a device that is confirmed on another one keeps its tokens fresh', async () => {
  let time = Date.parse('2026-02-01T18:00:00.000Z');
  const now = () => time;
  const cloud = await startCloudServer({ now });
  await clearGoogleProviderSyncTokens();
  const account = createGoogleDriveDeviceAccount({
    client: cloud.client,
    httpClient,
    tokens: cloud.origin,
    now,
  });
  await expect(account.getAccessToken()).rejects.toThrow('Google Drive is not connected');

  const authorization = await account.beginAuthorization!();
  expect(authorization).toMatchObject({ userCode: 'GQVQ-JKEC', expiresAt: time + 1_800_000, intervalSec: 5 });
  const complete = () => account.completeAuthorization!(authorization);
  await expect(complete()).rejects.toThrow('HTTP 428: Precondition Required');
  cloud.signIn.consent = 'always';
  await complete();
  expect(await account.getConnectionState()).toBe('connected');

  // 3,599 seconds less a minute, and another one in hand.
  const token = await account.getAccessToken();
  time += 3_478_999;
  expect(await account.getAccessToken()).toBe(token);
  time += 1;
  expect(await account.getAccessToken()).not.toBe(token);

  cloud.signIn.revoke();
  time += 3_600_000;
  await expect(account.getAccessToken()).rejects.toThrow('HTTP 400: Token has been expired or revoked.');
  await expect(complete()).rejects.toThrow('Google authorization code expired');
  await writeGoogleProviderSyncTokens('{"accessToken":"a","refreshToken":"b","expiresAt":"soon"}');
  expect(await account.getConnectionState()).toBe('disconnected');
  await cloud.close();
});
