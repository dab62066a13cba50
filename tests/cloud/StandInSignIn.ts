/*
 * Plays the OAuth server for one account: a consent page hands out a code, and the token endpoint
 * trades it for an access token and a refresh token. Codes, refresh tokens and access tokens are
 * held in memory, and the clock passed in decides when an access token runs out. The public fields
 * can be changed between requests to steer how the next one is answered. Requests to other
 * services are checked against the same access tokens through `admits`.
 */
import { createHash, randomBytes } from 'node:crypto';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { text } from 'node:stream/consumers';
import { DRIVE_SCOPE } from '../../src/native/googleServices';
import { sendJson, sendText } from '../provider/reply';

/** The app as this cloud knows it. */
export const STAND_IN_CLIENT = {
  id: '417-velmora.apps.googleusercontent.com',
  secret: 'a secret that everybody may know',
};

/**
 * In seconds, as the token reply states it; the clock counts milliseconds, hence the factor of
 * 1000 where a token is stored.
 */
const TOKEN_LIFETIME_S = 3_599;

const random = () => randomBytes(24).toString('base64url');

/** Lets one person's devices in: the consent page, and the tokens behind it. */
export class StandInSignIn {
  /** Who answers the consent page. One that the maker of the client has to mend leads nobody back. */
  consent: 'person' | 'always' | 'never' | 'blocked' = 'person';
  /** Whether people tick the box for the app's own files. */
  grantsScope = true;

  readonly #now: () => number;
  /**
   * What each code was asked for with, kept until someone tries to redeem it.
   */
  readonly #codes = new Map<string, { challenge: string; redirectUri: string }>();
  readonly #refreshTokens = new Set<string>();
  /**
   * Maps a token to the time at which it ends. One issued at 0 is good until just before
   * 3,599,000.
   */
  readonly #accessTokens = new Map<string, number>();

  constructor(now: () => number) {
    this.#now = now;
  }

  /** A token without the whole way of signing in. */
  newAccessToken(): string {
    const token = random();
    this.#accessTokens.set(token, this.#now() + TOKEN_LIFETIME_S * 1000);
    return token;
  }

  admits({ headers }: IncomingMessage): boolean {
    const token = headers.authorization?.replace('Bearer ', '') ?? '';
    // A missing header or an unknown token counts as ended at 0, and so is refused. The comparison
    // is strict: at the very moment of its end a token no longer counts.
    return (this.#accessTokens.get(token) ?? 0) > this.#now();
  }

  expireAccessTokens(): void {
    // Refresh tokens stay, so a client can get a new access token without asking the person again.
    this.#accessTokens.clear();
  }

  /** The person takes the app off the list of what may use the account. */
  revoke(): void {
    this.#refreshTokens.clear();
    this.#accessTokens.clear();
  }

  async showConsent(response: ServerResponse, url: URL): Promise<void> {
    const { client_id, redirect_uri = '', response_type, scope } = Object.fromEntries(url.searchParams);
    // `canParse` comes first because `new URL` throws on a missing or malformed address. It also
    // means that the address can be parsed again further down.
    const isForThisComputer = URL.canParse(redirect_uri) && new URL(redirect_uri).hostname === '127.0.0.1';
    if (client_id !== STAND_IN_CLIENT.id) return sendText(response, 'invalid_client', 'text/plain', 401);
    if (response_type !== 'code' || scope !== DRIVE_SCOPE || !isForThisComputer) {
      return sendText(response, 'invalid_request', 'text/plain', 400);
    }
    // Comes after the checks of the request, so a wrong client or scope gets its own error even
    // while consent is blocked.
    if (this.consent === 'blocked') return sendText(response, BLOCKED_PAGE, 'text/html; charset=utf-8', 403);
    // An answer in the address wins over `consent`. With 'person' and no answer the result is
    // null, so the page is shown; its links lead back here with `answer` set to yes or no.
    const answer =
      url.searchParams.get('answer') ?? { person: null, always: 'yes', never: 'no' }[this.consent];
    if (!answer) return sendText(response, consentPage(url), 'text/html; charset=utf-8');
    const back = new URL(redirect_uri);
    // Returned on consent and on refusal alike, so that the client can match the reply to its
    // request.
    back.searchParams.set('state', url.searchParams.get('state') ?? '');
    if (answer === 'yes') {
      const code = random();
      const challenge = url.searchParams.get('code_challenge') ?? '';
      // Both values are compared when the code is redeemed, so it works only with the matching
      // verifier and the same redirect address.
      this.#codes.set(code, { challenge, redirectUri: redirect_uri });
      back.searchParams.set('iss', url.origin);
      back.searchParams.set('code', code);
      back.searchParams.set('scope', scope);
    } else back.searchParams.set('error', 'access_denied');
    response.writeHead(302, { Location: back.href }).end();
  }

  startDevice(response: ServerResponse): void {
    sendJson(response, {
      device_code: random(),
      user_code: 'GQVQ-JKEC',
      verification_url: 'https://www.google.com/device',
      expires_in: 1_800,
      interval: 5,
    });
  }

  async giveTokens(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const form = Object.fromEntries(new URLSearchParams(await text(request)));
    const fail = (status: number, error: string, description: string) =>
      sendJson(response, { error, error_description: description }, status);
    // A missing secret is a 400, a wrong one a 401, so this test has to come before the
    // comparison.
    if (!form.client_secret) return fail(400, 'invalid_request', 'client_secret is missing.');
    if (form.client_id !== STAND_IN_CLIENT.id || form.client_secret !== STAND_IN_CLIENT.secret) {
      return fail(401, 'invalid_client', 'The provided client secret is invalid.');
    }
    switch (form.grant_type) {
      case 'authorization_code': {
        const code = this.#codes.get(form.code ?? '');
        // Removed before it is checked, so a code can be tried once: even a failed attempt uses it
        // up.
        this.#codes.delete(form.code ?? '');
        // The challenge has to be the SHA-256 of the verifier in base64url, which is the S256
        // method of PKCE.
        const challenge = createHash('sha256')
          .update(form.code_verifier ?? '')
          .digest('base64url');
        // An unknown code has no challenge, which never equals the hash, so the second half runs
        // only when `code` exists.
        if (code?.challenge !== challenge || code.redirectUri !== form.redirect_uri) {
          return fail(400, 'invalid_grant', 'Bad Request');
        }
        return this.#grant(response, random());
      }
      case 'refresh_token':
        if (!this.#refreshTokens.has(form.refresh_token ?? '')) {
          return fail(400, 'invalid_grant', 'Token has been expired or revoked.');
        }
        // No new refresh token is made here; the client goes on using the one it sent.
        return this.#grant(response);
      case 'urn:ietf:params:oauth:grant-type:device_code':
        if (this.consent === 'never') return fail(403, 'access_denied', 'Forbidden');
        // The device is to ask again later. It gets its tokens once `consent` has been set to
        // 'always'.
        if (this.consent === 'person') return fail(428, 'authorization_pending', 'Precondition Required');
        return this.#grant(response, random());
      default:
        return fail(400, 'unsupported_grant_type', `Invalid grant_type: ${form.grant_type}`);
    }
  }

  /**
   * Given a refresh token, stores it and adds it to the reply; otherwise the reply leaves that
   * field out. When the box is not ticked the tokens are still issued, but with an empty scope, so
   * a client has to read `scope` to notice.
   */
  #grant(response: ServerResponse, refreshToken?: string): void {
    if (refreshToken) this.#refreshTokens.add(refreshToken);
    sendJson(response, {
      access_token: this.newAccessToken(),
      expires_in: TOKEN_LIFETIME_S,
      ...(refreshToken && { refresh_token: refreshToken }),
      scope: this.grantsScope ? DRIVE_SCOPE : '',
      token_type: 'Bearer',
    });
  }
}

const BLOCKED_PAGE = `<!doctype html>
<title>Access blocked</title>
Access blocked: Velmora has not completed the Google verification process. Error 403: access_denied`;

function consentPage(url: URL): string {
  const link = (answer: string) => {
    // A copy for each link, which keeps the state and challenge of the request and leaves the
    // caller's address unchanged.
    const target = new URL(url);
    target.searchParams.set('answer', answer);
    // Ampersands go first, or those of the inserted `&quot;` would be escaped again.
    // `?a=1&answer=yes` becomes `?a=1&amp;answer=yes`.
    return (target.pathname + target.search).replaceAll('&', '&amp;').replaceAll('"', '&quot;');
  };
  return `<!doctype html>
<html lang="en">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<title>Sign in to the stand-in cloud</title>
<style>
  body { margin: 0; min-height: 100vh; display: grid; place-items: center; font: 18px/1.5 system-ui; background: #eef1f6; color: #1c2230; }
  main { max-width: 24em; margin: 1em; padding: 2.5em; border-radius: 1em; background: #fff; box-shadow: 0 1em 3em #0002; }
  h1 { margin: 0 0 .6em; font-size: 1.4em; }
  a { display: inline-block; margin: 1em .6em 0 0; padding: .6em 1.4em; border-radius: 2em; background: #2456c7; color: #fff; text-decoration: none; }
  a + a { background: none; color: #2456c7; }
</style>
<main>
  <h1>Velmora wants to use your Drive</h1>
  It could keep files of its own there. It would see none of yours.<br>
  <a href="${link('yes')}">Allow</a><a href="${link('no')}">Cancel</a>
</main>
</html>`;
}
