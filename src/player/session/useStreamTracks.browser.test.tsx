import { flushSync } from 'react-dom';
import { expect, test, vi } from 'vitest';
import { androidTv } from '../../../tests/androidTv';
import { installShellDevice } from '../../../tests/stage/installShellDevice';
import { screen } from '../../../tests/stage/player/scriptedScreen';

installShellDevice(androidTv());
vi.mock('../../ui/ui', async (importOriginal) => {
  const { withScriptedPlayers } = await import('../../../tests/stage/player/scriptedScreen');
  return withScriptedPlayers(await importOriginal<object>());
});
await import('../../core/i18n/translationService');
const { mountPlayer } = await import('../../../tests/stage/player/mountPlayer');
const { navigateToPlayer } = await import('../../state/playback/playerPresentation');
const { pressRemoteKey, rootNavigation } = await import('../../ui/ui');

const { playback } = mountPlayer();
const SOUND = [{ language: 'en' }, { language: 'de' }];
const focused = () => document.activeElement?.ariaLabel;

test('a panel that goes with its tracks gives the focus back, and so does its button', async () => {
  playback.playStream({ id: 'film', name: 'Film', type: 'vod', url: 'http://tv.example/film.mp4' });
  navigateToPlayer(rootNavigation, { returnTab: 'home' });
  await expect.poll(() => screen.player?.source?.url).toContain('film');
  const player = screen.player!;
  player.audioTracks = SOUND;
  flushSync(() => player.report('sourceLoad', { audioTracks: SOUND, subtitleTracks: [], videoTracks: [] }));
  flushSync(() => screen.showFirstFrame?.());
  await expect
    .poll(() => {
      if (focused() !== 'Pause') pressRemoteKey('Enter');
      return focused();
    })
    .toBe('Pause');
  for (const key of ['ArrowRight', 'ArrowRight', 'Enter']) pressRemoteKey(key);
  await expect.poll(focused).toMatch(/^English/);
  flushSync(() => player.report('audioTracksChange', SOUND.slice(1)));
  await expect.poll(focused).toBe('Pause');

  flushSync(() => player.report('audioTracksChange', SOUND));
  for (const key of ['ArrowRight', 'ArrowRight']) pressRemoteKey(key);
  await expect.poll(focused).toMatch(/^Audio/);
  flushSync(() => player.report('audioTracksChange', SOUND.slice(1)));
  await expect.poll(focused).toBe('Pause');
});
