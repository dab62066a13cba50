import type { PlayerStage } from '../e2e/playerPage/page';
import type { StreamName } from '../media/streamsToTry';
import { startProviderServer } from '../provider/startProviderServer';
import type { Figure } from './Bench';
import { bestOf } from './bestOf';
import { openHostPage } from './openHostPage';

declare const stage: PlayerStage;

const ROUNDS = 7;
/** What people do not yet feel as waiting. A ratio to the fastest film says less: that begins in 20 ms. */
const AT_ONCE_MS = 250;

interface Case {
  what: string;
  name: StreamName;
  player: 'native' | 'vlplayer';
  isLive?: boolean;
}

const CASES: Case[] = [
  { what: 'transport stream', name: 'Transport stream', player: 'native', isLive: true },
  { what: 'HLS', name: 'HLS behind a redirect', player: 'native', isLive: true },
  { what: 'film with its picture copied', name: 'H.264 with AC-3', player: 'vlplayer' },
  { what: 'HEVC 1080p converted', name: 'HEVC 1080p', player: 'vlplayer' },
  { what: 'live stream converted', name: 'HEVC and AC-3', player: 'vlplayer', isLive: true },
];

/** From the request to the first painted frame. */
export default async function measureFirstFrames(): Promise<Figure[]> {
  const provider = await startProviderServer({ hasStreamsToTry: true });
  await provider.streams.prepare(...CASES.map(({ name }) => name));
  const { page, close } = await openHostPage('../e2e/playerPage');

  const player = ({ name, player, isLive }: Case) =>
    page.evaluate(
      async ([url, playerTypeOverride, isLive]) => {
        const start = performance.now();
        stage.show({ id: url, name: url, url, type: 'movie' }, { playerTypeOverride, isLive });
        let video = document.querySelector('video');
        for (; !video; video = document.querySelector('video')) await new Promise((next) => setTimeout(next));
        await new Promise((resolve) => video.requestVideoFrameCallback(resolve));
        const took = performance.now() - start;
        stage.show(null);
        // The provider may count the old connection a little longer.
        await new Promise((next) => setTimeout(next, 300));
        return took;
      },
      [provider.addressOf(name), player, isLive] as const,
    );

  try {
    const figures: Figure[] = [];
    for (const each of CASES) {
      const best = await bestOf(ROUNDS, { took: () => player(each), floor: () => AT_ONCE_MS });
      figures.push({ what: `${each.what}: first picture / ${AT_ONCE_MS / 1_000} s`, ...best, limit: 1 });
    }
    return figures;
  } finally {
    await close();
    await provider.close();
  }
}
