import {
  clearGoogleProviderSyncTokens,
  readGoogleProviderSyncTokens,
  writeGoogleProviderSyncTokens,
} from '../../core/storage/googleProviderSyncTokens';
import { DRIVE_SCOPE } from '../../native/googleServices';
import type { HttpClient } from '../../native/httpClient';
import { isRecord, isText } from '../formats/jsonChecks';
import { logDriveSuccess } from './driveLog';
import { authorizationError, type GoogleDriveAccount } from './GoogleDriveAccount';
import type { GoogleDriveDeviceAuthorization } from './ProviderSyncRuntime';
import { readJsonResponse } from './readJsonResponse';

interface GoogleDriveTokens {
  accessToken: string;
  refreshToken: string;
  expiresAt: number;
  scope?: string;
  tokenType?: string;
}

/** As the service names them. */
interface TokenReply {
  access_token: string;
  refresh_token?: string;
  expires_in: number;
  scope?: string;
  token_type?: string;
}

interface DeviceReply {
  device_code: string;
  user_code: string;
  verification_url: string;
  expires_in: number;
  interval?: number;
}

interface DeviceAccountParts {
  /** What a build calls itself at the service; texts that are empty in one without sync. */
  client: { id: string; secret: string };
  httpClient: Pick<HttpClient, 'request'>;
  /** Origin of the tokens. */
  tokens: string;
  now(): number;
}

const CLIENT_ID = /^\d+-[\w.-]+\.apps\.googleusercontent\.com$/i;
const DEVICE_GRANT = 'urn:ietf:params:oauth:grant-type:device_code';

/** What still lasts longer than this needs no refresh. */
const SPARE_MS = 60_000;

const encodeForm = (fields: Record<string, string>) =>
  Object.entries(fields)
    .map((pair) => pair.map(encodeURIComponent).join('='))
    .join('&');

/** For a device that nobody can type on: the person confirms a short code in the browser of another one. */
export function createGoogleDriveDeviceAccount({
  client: { id, secret },
  httpClient,
  tokens: origin,
  now,
}: DeviceAccountParts): GoogleDriveAccount {
  const hasConfiguredDeviceClient = CLIENT_ID.test(id) && secret !== '';

  function requireClient(): void {
    if (!hasConfiguredDeviceClient) {
      throw authorizationError('Google Drive sync is not configured', 'E_GOOGLE_AUTH_UNAVAILABLE');
    }
  }

  async function post<T>(path: string, fields: Record<string, string>): Promise<T> {
    const reply = await httpClient.request(origin + path, {
      method: 'POST',
      headers: { 'Content-Type': 'application/x-www-form-urlencoded' },
      body: encodeForm(fields),
    });
    return (await readJsonResponse(reply)) as T;
  }

  async function store(
    reply: TokenReply,
    earlier: Pick<GoogleDriveTokens, 'refreshToken' | 'scope' | 'tokenType'>,
  ) {
    const tokens: GoogleDriveTokens = {
      accessToken: reply.access_token,
      refreshToken: earlier.refreshToken,
      expiresAt: now() + Math.max(0, reply.expires_in - 60) * 1000,
      scope: reply.scope ?? earlier.scope,
      tokenType: reply.token_type ?? earlier.tokenType,
    };
    await writeGoogleProviderSyncTokens(JSON.stringify(tokens));
    return tokens;
  }

  async function refreshTokens(tokens: GoogleDriveTokens): Promise<GoogleDriveTokens> {
    const reply = await post<TokenReply>('/token', {
      client_id: id,
      client_secret: secret,
      refresh_token: tokens.refreshToken,
      grant_type: 'refresh_token',
    });
    return store(reply, tokens);
  }

  async function beginGoogleDriveAuthorization(): Promise<GoogleDriveDeviceAuthorization> {
    requireClient();
    const reply = await post<DeviceReply>('/device/code', { client_id: id, scope: DRIVE_SCOPE });
    return {
      deviceCode: reply.device_code,
      userCode: reply.user_code,
      verificationUrl: reply.verification_url,
      expiresAt: now() + reply.expires_in * 1000,
      intervalSec: reply.interval ?? 5,
    };
  }

  async function completeGoogleDriveAuthorization({
    deviceCode,
    expiresAt,
  }: GoogleDriveDeviceAuthorization): Promise<void> {
    if (expiresAt <= now()) throw new Error('Google authorization code expired');
    requireClient();
    const reply = await post<TokenReply>('/token', {
      client_id: id,
      client_secret: secret,
      device_code: deviceCode,
      grant_type: DEVICE_GRANT,
    });
    if (!reply.refresh_token) throw new Error('Google did not return a refresh token');
    await store(reply, { refreshToken: reply.refresh_token });
    logDriveSuccess('connect');
  }

  return {
    async getAccessToken() {
      requireClient();
      const tokens = await readTokens();
      if (!tokens) throw new Error('Google Drive is not connected');
      return (tokens.expiresAt > now() + SPARE_MS ? tokens : await refreshTokens(tokens)).accessToken;
    },
    async getConnectionState() {
      if (!hasConfiguredDeviceClient) return 'misconfigured';
      return (await readTokens()) ? 'connected' : 'disconnected';
    },
    beginAuthorization: beginGoogleDriveAuthorization,
    completeAuthorization: completeGoogleDriveAuthorization,
    disconnect: clearGoogleProviderSyncTokens,
  };
}

/** Whatever is no whole record counts as none. */
async function readTokens(): Promise<GoogleDriveTokens | null> {
  try {
    const tokens: unknown = JSON.parse((await readGoogleProviderSyncTokens()) ?? '');
    const isWhole =
      isRecord(tokens) &&
      isText(tokens.accessToken) &&
      isText(tokens.refreshToken) &&
      typeof tokens.expiresAt === 'number';
    return isWhole ? (tokens as unknown as GoogleDriveTokens) : null;
  } catch (error) {
    if (error instanceof SyntaxError) return null;
    throw error;
  }
}
