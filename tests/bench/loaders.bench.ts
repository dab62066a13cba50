import { spawn } from 'node:child_process';
import { once } from 'node:events';
import type { ProviderProfile } from '../../src/core/providerProfile';
import type { LibraryChannel } from '../../src/library/libraryTypes';
import type { Figure } from './Bench';
import { bareInsertion } from './bareInsertion';
import type { LoadFigures } from './loadersPage/page';
import { openHostPage } from './openHostPage';

const PORT = 18_090;
const ORIGIN = `http://127.0.0.1:${PORT}`;
const XTREAM_CHANNELS = 300_000;
/** They make a playlist of just under 128 MiB, the largest that is allowed. */
const PLAYLIST_CHANNELS = 434_000;

/** A provider in a process of its own, so that it does not take the host's time. */
async function startProvider(channels: number) {
  const size = ['--channels', `${channels}`, '--movies', '0', '--series', '0'];
  const provider = spawn(
    process.execPath,
    ['tests/runTypeScript.mjs', 'tests/provider/main.ts', '--port', `${PORT}`, ...size],
    { stdio: ['ignore', 'pipe', 'inherit'] },
  );
  await once(provider.stdout, 'data');
  return async () => {
    provider.kill();
    await once(provider, 'exit');
  };
}

async function lengthOf(path: string): Promise<number> {
  const reply = await fetch(`${ORIGIN}${path}`, { method: 'HEAD' });
  return Number(reply.headers.get('content-length'));
}

async function measure(
  name: string,
  path: string,
  channels: number,
  profile: ProviderProfile,
): Promise<Figure[]> {
  const stopProvider = await startProvider(channels);
  const { page, close } = await openHostPage('loadersPage');
  try {
    // Also lets the provider write its list before the clock runs.
    const megabytes = (await lengthOf(path)) / 1_048_576;
    const figures = (await page.evaluate(`measurements.load(${JSON.stringify(profile)})`)) as LoadFigures;
    const what = `${name}, ${megabytes.toFixed(0)} MiB, ${figures.channels} channels`;
    const rows = Array.from({ length: figures.channels }, (_, index) => channelLike(profile, index));
    return [
      { what: `${what} / bare insertion`, took: figures.took, floor: bareInsertion(rows), limit: 4 },
      { what: `${name}: longest hold of the page (at most 50 ms)`, took: figures.longestHold },
      { what: `${name}: more memory in use (at most 300 MB)`, took: figures.memory, unit: 'MB' },
    ];
  } finally {
    await close();
    await stopProvider();
  }
}

function channelLike(profile: ProviderProfile, index: number): LibraryChannel {
  const isPlaylist = profile.type === 'm3u';
  const hash = Math.imul(index + 1, 0x9e3779b1) >>> 0;
  const digits = hash.toString(16).padStart(8, '0');
  return {
    id: isPlaylist ? `m3u:${digits}${digits}~${digits}${digits}` : String(1001 + index),
    providerOrder: index,
    name: `UK: Silver Oak Sports ${index} HD`,
    url: `${ORIGIN}/live/anna/blue%20kettle/${1001 + index}.ts`,
    logo: `${ORIGIN}/logo/${1001 + index}.svg`,
    group: 'UK | Sports',
    categoryId: `${index % 13}`,
    tvgId: `ch${index}.uk`,
    epgChannelId: `ch${index}.uk`,
    isAdult: false,
  };
}

export default async function measureLoaders(): Promise<Figure[]> {
  const login = 'username=anna&password=blue%20kettle';
  return [
    ...(await measure('playlist', '/playlist.m3u', PLAYLIST_CHANNELS, {
      id: 'list',
      name: 'List',
      type: 'm3u',
      url: `${ORIGIN}/playlist.m3u`,
    })),
    ...(await measure('Xtream list', `/player_api.php?${login}&action=get_live_streams`, XTREAM_CHANNELS, {
      id: 'xtream',
      name: 'Xtream',
      type: 'xtream',
      url: ORIGIN,
      username: 'anna',
      password: 'blue kettle',
    })),
  ];
}
