import {
  AuthorizationResponseError,
  allowInsecureRequests,
  authorizationCodeGrantRequest,
  ClientSecretPost,
  calculatePKCECodeChallenge,
  generateRandomCodeVerifier,
  generateRandomState,
  processAuthorizationCodeResponse,
  processRefreshTokenResponse,
  ResponseBodyError,
  refreshTokenGrantRequest,
  type TokenEndpointResponse,
  validateAuthResponse,
} from 'oauth4webapi';
import { DRIVE_SCOPE, type GoogleServices } from '../../src/native/googleServices';
import { AuthError, signInCancelled, signInRequired } from './AuthError';
import type { OAuthClient } from './readOAuthClient';

const REQUEST_LIMIT_MS = 30_000;

export interface Access {
  accessToken: string;
  /** Gives further access tokens for as long as the person lets the app in. */
  refreshToken: string;
  expiresAt: number;
}

/** Asks one person once whether the app may come in. */
export interface Question {
  /** Address of the consent page, which leads the browser back to the given one. */
  addressFor(redirectUri: string): string;
  /** Null when what the browser came back with answers another question. */
  redeem(answer: URL, redirectUri: string): Promise<Access | null>;
}

export type TokenService = ReturnType<typeof createTokenService>;

/** Speaks OAuth 2.0 with the cloud, for one client. */
export function createTokenService({ consent, tokens }: GoogleServices, { id, secret }: OAuthClient) {
  const server = { issuer: consent, token_endpoint: `${tokens}/token` };
  const client = { client_id: id };
  const authentication = ClientSecretPost(secret);
  const requestOptions = () => ({
    signal: AbortSignal.timeout(REQUEST_LIMIT_MS),
    // Only a stand-in on this computer is asked without encryption.
    [allowInsecureRequests]: new URL(tokens).hostname === '127.0.0.1',
  });

  return {
    async newQuestion(): Promise<Question> {
      const verifier = generateRandomCodeVerifier();
      const state = generateRandomState();
      const challenge = await calculatePKCECodeChallenge(verifier);
      return {
        addressFor(redirectUri) {
          const parameters = new URLSearchParams({
            client_id: id,
            redirect_uri: redirectUri,
            response_type: 'code',
            scope: DRIVE_SCOPE,
            state,
            code_challenge: challenge,
            code_challenge_method: 'S256',
            // Without these two there is no refresh token when the person has let the app in before.
            access_type: 'offline',
            prompt: 'consent',
          });
          return `${consent}/o/oauth2/v2/auth?${parameters}`;
        },
        async redeem(answer, redirectUri) {
          let parameters: URLSearchParams;
          try {
            parameters = validateAuthResponse(server, client, answer, state);
          } catch (error) {
            if (error instanceof AuthorizationResponseError) throw signInCancelled();
            return null;
          }
          const reply = await explained(async () =>
            processAuthorizationCodeResponse(
              server,
              client,
              await authorizationCodeGrantRequest(
                server,
                client,
                authentication,
                parameters,
                redirectUri,
                verifier,
                requestOptions(),
              ),
            ),
          );
          return accessFrom(reply, reply.refresh_token);
        },
      };
    },

    async refresh(refreshToken: string): Promise<Access> {
      const reply = await explained(async () =>
        processRefreshTokenResponse(
          server,
          client,
          await refreshTokenGrantRequest(server, client, authentication, refreshToken, requestOptions()),
        ),
      );
      return accessFrom(reply, refreshToken);
    },
  };
}

function accessFrom(reply: TokenEndpointResponse, refreshToken?: string): Access {
  const isForDrive = reply.scope === undefined || reply.scope.split(' ').includes(DRIVE_SCOPE);
  if (!isForDrive) throw new AuthError('E_GOOGLE_SCOPE_DENIED', 'The app may not keep files in the cloud');
  if (!refreshToken) throw new Error('The cloud gave no refresh token');
  const expiresAt = Date.now() + (reply.expires_in ?? 0) * 1000;
  return { accessToken: reply.access_token, refreshToken, expiresAt };
}

/** The library's own errors hold the whole reply, with all tokens in it: only words go on from here. */
async function explained<T>(request: () => Promise<T>): Promise<T> {
  try {
    return await request();
  } catch (error) {
    switch (error instanceof ResponseBodyError && error.error) {
      case 'invalid_grant':
      // The token was made for another client.
      case 'unauthorized_client':
        throw signInRequired();
      case 'invalid_client':
      case 'deleted_client':
      case 'disabled_client':
        throw new AuthError('E_GOOGLE_AUTH_UNAVAILABLE', 'The cloud does not know the OAuth client');
      default:
        throw new Error(`The cloud gave no tokens: ${(error as Error).message}`);
    }
  }
}
