export const DEFAULT_PROVIDER_USER_AGENT = 'RedizevOdeziz/1.0';
const DEFAULT_APPLE_PROVIDER_USER_AGENT =
  'Mozilla/5.0 (AppleTV; CPU AppleTV OS 18_0 like Mac OS X) AppleWebKit/605.1.15';

let current = DEFAULT_PROVIDER_USER_AGENT;

export function getDefaultProviderUserAgent(platform = 'android'): string {
  return platform === 'ios' ? DEFAULT_APPLE_PROVIDER_USER_AGENT : DEFAULT_PROVIDER_USER_AGENT;
}

export function normalizeProviderUserAgent(text: string | null | undefined): string {
  return text?.replace(/\s+/g, ' ').trim() || DEFAULT_PROVIDER_USER_AGENT;
}

/** Gives the text that is now in use. */
export function setProviderUserAgent(text: string | null | undefined): string {
  current = normalizeProviderUserAgent(text);
  return current;
}

export function getProviderUserAgent(): string {
  return current;
}

/**
 * The form in which a User-Agent is sent. A header carries Latin characters only: one Greek letter in the setting
 * would stop every request and every stream.
 */
export function toUserAgentHeader(userAgent: string): string {
  return normalizeProviderUserAgent(userAgent.replace(/[^\x20-\x7E\x80-\xFF]/g, ''));
}
