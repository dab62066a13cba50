import { parseArgs } from 'node:util';
import { ARCHIVES_TO_TRY } from '../media/archivesToTry';
import { CHANNELS_TO_TRY, FILMS_TO_TRY } from '../media/streamsToTry';
import { CATEGORY_TO_TRY } from './CatalogueToTry';
import { PORTAL_KINDS } from './stalker/portalKinds';
import { type ProviderServer, startProviderServer } from './startProviderServer';

// npm run provider: accounts to try the app with, without a provider of one's own. A catalogue of another size:
// npm run provider -- --channels 300000
// An account for one viewer, whose server counts a closed stream for two seconds: --viewers 1 --counted 2
// The same, but one too many cuts off the first: --cuts
// Every second picture would hang the page if it came there: --hostile
// A provider one of whose lists always fails: --refuses get_vod_streams
// The other program that accounts are served with, which keeps silent for a minute before each list, and locks out who asks
// too often: --panel new --silence 60 --guarded
// Films of the large portal, and how many milliseconds each of its replies takes: --large 80000 --reply 60
const { values } = parseArgs({
  options: {
    port: { type: 'string', default: '8090' },
    channels: { type: 'string', default: '240' },
    movies: { type: 'string', default: '360' },
    series: { type: 'string', default: '90' },
    viewers: { type: 'string', default: 'Infinity' },
    counted: { type: 'string', default: '0' },
    cuts: { type: 'boolean', default: false },
    hostile: { type: 'boolean', default: false },
    refuses: { type: 'string' },
    panel: { type: 'string', default: 'old' },
    silence: { type: 'string', default: '0' },
    guarded: { type: 'boolean', default: false },
    large: { type: 'string', default: '80000' },
    reply: { type: 'string', default: '60' },
  },
});
// Leaves nothing half made behind.
process.once('SIGINT', () => process.exit());
const offer = {
  hasStreamsToTry: true,
  hasHostilePictures: values.hostile,
  size: { channels: Number(values.channels), movies: Number(values.movies), series: Number(values.series) },
  panel: values.panel === 'new' ? ('new' as const) : ('old' as const),
  isGuarded: values.guarded,
  account: {
    connectionLimit: Number(values.viewers),
    countedSeconds: Number(values.counted),
    cutsOldest: values.cuts,
  },
  portalRequestsPerSecond: 20,
};
const largeOffer = { movies: Number(values.large), replyMs: Number(values.reply) };
/** The first has all other accounts, too. Each portal can lock a household out of its own server. */
const servers = await Promise.all(
  PORTAL_KINDS.map((portal, index) =>
    startProviderServer({
      ...offer,
      portal,
      port: Number(values.port) + index,
      largePortal: index === 0 ? largeOffer : undefined,
    }),
  ),
).catch((error) => {
  if (error.code !== 'EADDRINUSE') throw error;
  console.error(`Port ${error.port} is taken. Name others: npm run provider -- --port 8190`);
  process.exit(1);
});
const [server] = servers as [ProviderServer];
if (values.refuses) for (const each of servers) each.misbehave({ match: values.refuses, status: 500 });
const delayMs = Number(values.silence) * 1000;
const lists = ['get_live_streams', 'get_vod_streams', 'action=get_series', '/get.php'];
if (delayMs > 0) server.misbehave(...lists.map((match) => ({ match, method: 'GET', delayMs })));
const { xtream, stalker, largePortal, m3u, link, linkvane } = server.accounts;
const portals = servers.map(
  ({ portal, accounts }) =>
    `${portal.kind.padEnd(15)} portal ${accounts.stalker.url}   MAC ${stalker.macAddress}`,
);
console.log(`The stand-in provider runs at ${server.origin}. Stop it with Ctrl+C.

Xtream Codes   server ${xtream.url}   user ${xtream.username}   password ${xtream.password}
               or its playlist ${link.url}
Stalker, by what families have:
  ${portals.join('\n  ')}
  large portal    portal ${largePortal.url}   MAC ${largePortal.macAddress}   (${values.large} films, which come and go)
Playlist       ${m3u.url}   guide ${m3u.epgUrl}
               its addresses play until midnight UTC, then it has new ones
Share link     ${linkvane.url}

Everything plays. Channels and films for all that providers send, good and bad, are in the category "${CATEGORY_TO_TRY}":
${Object.keys(CHANNELS_TO_TRY).join(' · ')}
${Object.keys(FILMS_TO_TRY).join(' · ')}
The guide has programmes of the past there, each channel's from another kind of server:
${Object.keys(ARCHIVES_TO_TRY).join(' · ')}

The first start makes them, which takes up to a minute.`);
await server.streams.prepare();
console.log('All streams are ready.');
