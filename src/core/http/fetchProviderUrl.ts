import { type HttpReply, type HttpRequestOptions, httpClient } from '../../native/httpClient';
import { getProviderUserAgent, toUserAgentHeader } from './providerUserAgent';

export interface ProviderRequest extends Omit<HttpRequestOptions, 'headers'> {
  headers?: Record<string, string> | Iterable<[string, string]>;
}

/** The headers with the provider User-Agent, unless they name one of their own. */
export function getProviderRequestHeaders({ headers = {} }: ProviderRequest = {}): Record<string, string> {
  const given: [string, string][] = Symbol.iterator in headers ? [...headers] : Object.entries(headers);
  const named = given.filter(([name]) => name.toLowerCase() === 'user-agent');
  if (named.length === 0) named.push(['User-Agent', getProviderUserAgent()]);
  return Object.fromEntries([
    ...given,
    ...named.map(([name, userAgent]) => [name, toUserAgentHeader(userAgent)]),
  ]);
}

export function fetchProviderUrl(url: string, request: ProviderRequest = {}): Promise<HttpReply> {
  return httpClient.request(url, { ...request, headers: getProviderRequestHeaders(request) });
}
