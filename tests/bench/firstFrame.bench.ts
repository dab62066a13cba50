import type { PlayerStage } from '../e2e/playerPage/page';
import type { StreamName } from '../media/streamsToTry';
import { startProviderServer } from '../provider/startProviderServer';
import type { Figure } from './Bench';
import { bestOf } from './bestOf';
import { openHostPage } from './openHostPage';

declare const stage: PlayerStage;

const ROUNDS = 7;
/** Films are rarely smaller. */
const FLOOR = 'MP4 in 1080p';

interface Case {
  what: string;
  name: StreamName;
  player: 'native' | 'vlplayer';
  isLive?: boolean;
  limit: number;
}

const CASES: Case[] = [
  { what: 'transport stream', name: 'Transport stream', player: 'native', isLive: true, limit: 1.5 },
  { what: 'HLS', name: 'HLS behind a redirect', player: 'native', isLive: true, limit: 4 },
  { what: 'film with its picture copied', name: 'H.264 with AC-3', player: 'vlplayer', limit: 4 },
  { what: 'HEVC 1080p converted', name: 'HEVC 1080p', player: 'vlplayer', limit: 6 },
  { what: 'live stream converted', name: 'HEVC and AC-3', player: 'vlplayer', isLive: true, limit: 8 },
];

/** From the request to the first painted frame, against an MP4 that a bare video element opens at its provider. */
export default async function measureFirstFrames(): Promise<Figure[]> {
  const provider = await startProviderServer({ hasStreamsToTry: true });
  await provider.streams.prepare(FLOOR, ...CASES.map(({ name }) => name));
  const { page, close } = await openHostPage('../e2e/playerPage');

  const bare = () =>
    page.evaluate(async (url) => {
      const video = document.createElement('video');
      video.style.cssText = 'position: fixed; inset: 0; width: 100%; height: 100%';
      document.body.append(video);
      const start = performance.now();
      video.src = url;
      video.play().catch(() => {});
      await new Promise((resolve) => video.requestVideoFrameCallback(resolve));
      const took = performance.now() - start;
      video.removeAttribute('src');
      video.load();
      video.remove();
      return took;
    }, provider.addressOf(FLOOR));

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
      const best = await bestOf(ROUNDS, { took: () => player(each), floor: bare });
      figures.push({ what: `${each.what} / MP4 in the element`, ...best, limit: each.limit });
    }
    return figures;
  } finally {
    await close();
    await provider.close();
  }
}
