import type { VLPGoogleDriveAuth } from '../../src/native/googleDriveAuth';
import type { GoogleServices } from '../../src/native/googleServices';
import type { SecureStore } from '../../src/native/secureStore';
import { inCallOrder } from '../inCallOrder';
import { AuthError, signInCancelled, signInRequired } from './AuthError';
import { askForConsent } from './askForConsent';
import type { Access, TokenService } from './createTokenService';
import type { OAuthClient } from './readOAuthClient';

/** Whoever clears all data deletes this item, and is signed out by it. */
const ITEM = 'vl.v4.cloud.google-tokens';

const PATIENCE_MS = 5 * 60_000;

/** An access token must last for the longest operation. */
const SPARE_MS = 60_000;

export interface GoogleDriveAuthParts {
  client: OAuthClient;
  services: GoogleServices;
  secureStore: SecureStore;
  /** Shows an address in the browser that people use every day. */
  openAddress(address: string): Promise<void>;
}

export function createGoogleDriveAuth({
  client,
  services,
  secureStore,
  openAddress,
}: GoogleDriveAuthParts): VLPGoogleDriveAuth {
  let tokenService: Promise<TokenService> | null = null;
  const inOrder = inCallOrder();
  let access: Access | null = null;
  let consent: AbortController | null = null;

  /** Its library would hold up every start of the app. */
  function tokens(): Promise<TokenService> {
    tokenService ??= import('./createTokenService').then(({ createTokenService }) =>
      createTokenService(services, client),
    );
    return tokenService;
  }

  async function readRefreshToken(): Promise<string | null> {
    try {
      const { refreshToken } = JSON.parse((await secureStore.getItem(ITEM)) ?? '{}');
      return typeof refreshToken === 'string' ? refreshToken : null;
    } catch (error) {
      if (error instanceof SyntaxError) return null;
      throw error;
    }
  }

  async function keep(given: Access): Promise<string> {
    await secureStore.setItem(ITEM, JSON.stringify({ refreshToken: given.refreshToken }), 'afterFirstUnlock');
    access = given;
    return given.accessToken;
  }

  async function askPerson(): Promise<string> {
    consent?.abort(signInCancelled());
    const own = new AbortController();
    consent = own;
    const patience = setTimeout(() => own.abort(signInCancelled()), PATIENCE_MS);
    try {
      const question = await (await tokens()).newQuestion();
      return await askForConsent({
        signal: own.signal,
        show: (redirectUri) =>
          openAddress(question.addressFor(redirectUri)).catch(() => {
            throw new AuthError('E_GOOGLE_AUTH_UNAVAILABLE', 'No browser opened the consent page');
          }),
        async take(answer, redirectUri) {
          const given = await question.redeem(answer, redirectUri);
          // Another sign-in may have begun, and its answer counts.
          own.signal.throwIfAborted();
          return given && { value: await keep(given) };
        },
      });
    } finally {
      clearTimeout(patience);
      if (consent === own) consent = null;
    }
  }

  async function getToken(): Promise<string> {
    const refreshToken = await readRefreshToken();
    if (!refreshToken) throw signInRequired();
    if (access?.refreshToken === refreshToken && access.expiresAt > Date.now() + SPARE_MS) {
      return access.accessToken;
    }
    try {
      access = await (await tokens()).refresh(refreshToken);
      return access.accessToken;
    } catch (error) {
      const isRefused = error instanceof AuthError && error.code === 'E_GOOGLE_AUTH_REQUIRED';
      // Somebody may have signed in anew in the meantime.
      if (isRefused && (await readRefreshToken()) === refreshToken) await secureStore.deleteItem(ITEM);
      throw error;
    }
  }

  return {
    // Several ask at the same time; the first fetches the token for all.
    authorize: (interactive) => (interactive ? askPerson() : inOrder(getToken)),
    async clearToken(token) {
      if (access?.accessToken === token) access = null;
    },
    // The cloud itself is not told: it would sign out all devices of the person.
    async disconnect() {
      consent?.abort(signInCancelled());
      access = null;
      await secureStore.deleteItem(ITEM);
    },
  };
}
