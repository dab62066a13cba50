import { startProviderServer } from './startProviderServer';

// npm run provider [-- PORT]: accounts to try the app with, without a provider of one's own.
const server = await startProviderServer({ port: Number(process.argv[2] ?? 8090) });
const { xtream, stalker, m3u, linkvane } = server.accounts;
console.log(`The stand-in provider runs at ${server.origin}. Stop it with Ctrl+C.

Xtream Codes   server ${xtream.url}   user ${xtream.username}   password ${xtream.password}
Stalker        portal ${stalker.url}   MAC ${stalker.macAddress}
Playlist       ${m3u.url}   guide ${m3u.epgUrl}
Share link     ${linkvane.url}`);
