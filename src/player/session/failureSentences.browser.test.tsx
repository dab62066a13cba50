import { afterEach, expect, test, vi } from 'vitest';
import { MediaError } from '../../../host/media/MediaError';
import { androidTv } from '../../../tests/androidTv';
import { installShellDevice } from '../../../tests/stage/installShellDevice';
import type { PlaybackStream } from '../../library/playback/PlaybackStream';
import type { MediaRelay } from '../../native/mediaRelay';
import type { StalkerErrorCode } from '../../providers/stalker/StalkerProviderError';

/** What the provider does with every stream. */
let failure = new MediaError('unreachable');
const open = vi.fn(() => Promise.reject(failure));
const relay: Partial<MediaRelay> = {
  open,
  lastFailure: async () => null,
  close: async () => {},
  subscribe: () => () => {},
};
const views = { VLPlayerKitView: { mpvAvailable: true } };
const viewConstants = (name: string) => views[name as keyof typeof views];
installShellDevice(androidTv({ viewConstants }), { mediaRelay: relay as MediaRelay });
const { translationService } = await import('../../core/i18n/translationService');
const { clock } = await import('../../native/clock');
const { mountPlayer } = await import('../../../tests/stage/player/mountPlayer');
const { navigateToPlayer, playerPresentation } = await import('../../state/playback/playerPresentation');
const { StalkerProviderError } = await import('../../providers/stalker/StalkerProviderError');
const { rootNavigation } = await import('../../ui/ui');

let refusal: StalkerErrorCode | null = null;
const { playback } = mountPlayer({
  resolveStream: async (stream) => {
    if (refusal) throw new StalkerProviderError(refusal, 'in its own words');
    return stream;
  },
});

const { setTimer } = clock;
/** The pauses before another try, not the patience with a player. */
vi.spyOn(clock, 'setTimer').mockImplementation((run, ms) => setTimer(run, ms < 5000 ? ms / 100 : ms));
vi.spyOn(console, 'warn').mockImplementation(() => {});

const told = () => document.querySelector('[data-testid="player-failure"]')?.textContent;

function play(id: string): void {
  const film: PlaybackStream = { id, name: id, type: 'movie', url: `http://tv.example/${id}.mp4` };
  playback.playStream(film);
  navigateToPlayer(rootNavigation, { returnTab: 'home' });
}

afterEach(async () => {
  open.mockClear();
  playback.stopStream();
  rootNavigation.resetRoot({ index: 0, routes: [{ name: 'Home' }] });
  await expect.poll(() => playerPresentation.getSnapshot().mode).toBe('hidden');
  await translationService.changeLanguage('en');
});

// Each player tries twice or more what may come yet.
test.each<[MediaError, questions: number, sentence: string]>([
  [new MediaError('refused', 403), 1, 'The server refuses this stream (HTTP 403).'],
  [new MediaError('refused', 404), 4, 'The server refuses this stream (HTTP 404).'],
  [new MediaError('refused', 503), 6, 'The server refuses this stream (HTTP 503).'],
  [new MediaError('unreachable'), 6, 'The server does not answer.'],
  [new MediaError('away'), 6, 'The server does not answer.'],
  [new MediaError('late'), 1, 'The server does not answer.'],
  [new MediaError('noMedia'), 6, 'There is no audio or video in this stream.'],
  [new MediaError('encrypted'), 1, 'This stream is encrypted.'],
  [new MediaError('notice'), 1, 'The provider sends a notice in place of this channel.'],
  [new MediaError('taken', 403), 1, 'Another device seems to be watching with this account.'],
])('%s: asked %i times, then people read why', async (reason, questions, sentence) => {
  failure = reason;
  play(`${reason.code} ${reason.status}`);
  await expect.poll(told).toContain(sentence);
  expect(open).toHaveBeenCalledTimes(questions);
});

test.each<[StalkerErrorCode, sentence: string]>([
  ['auth', 'Der Server nimmt dieses Konto nicht an.'],
  ['credentials', 'Gib auf diesem Gerät zuerst die Zugangsdaten für diesen Anbieter ein.'],
  ['network', 'Der Server antwortet nicht.'],
  ['timeout', 'Der Server antwortet nicht.'],
  ['silent', 'Der Server antwortet nicht.'],
  ['invalid-response', 'Dieser Stream ist gerade nicht verfügbar.'],
  ['busy', 'Dieser Stream ist gerade nicht verfügbar.'],
])('a portal that gives no address ("%s") is put in the language of people', async (code, sentence) => {
  await translationService.changeLanguage('de');
  refusal = code;
  play(code);
  await expect.poll(told).toContain(sentence);
  refusal = null;
});
