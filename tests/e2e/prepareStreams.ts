import { AccountConnections } from '../provider/AccountConnections';
import type { ProviderServer } from '../provider/startProviderServer';

/** The provider makes a stream when somebody first asks for it, which a busy machine needs its time for. */
export async function prepareStreams(
  { origin, streams }: ProviderServer,
  section: 'live' | 'movie',
  entries: readonly { id: number; extension: string }[],
): Promise<void> {
  const { account } = streams;
  streams.account = new AccountConnections();
  for (const { id, extension } of entries) {
    const watching = new AbortController();
    const { signal } = watching;
    const reply = await fetch(`${origin}/media/${section}/${id}.${extension || 'ts'}`, { signal });
    await reply.body?.getReader().read();
    watching.abort();
  }
  streams.account = account;
}
