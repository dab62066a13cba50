import { expect, onTestFinished, test, vi } from 'vitest';
import { answerMediaRequests } from './answerMediaRequests';

test('what a desktop asks for in place of a media key becomes that key, and changes nothing that is so already', () => {
  const answers = new Map<string, MediaSessionActionHandler | null>();
  vi.spyOn(navigator.mediaSession, 'setActionHandler').mockImplementation((request, answer) => {
    answers.set(request, answer);
  });
  const video = document.body.appendChild(document.createElement('video'));
  onTestFinished(() => {
    video.remove();
    vi.restoreAllMocks();
  });
  const pressed: string[] = [];
  answerMediaRequests((key) => pressed.push(key));
  const ask = (...requests: MediaSessionAction[]) => {
    for (const action of requests) answers.get(action)?.({ action });
    return pressed.splice(0).join();
  };

  expect(ask('pause', 'stop', 'seekto')).toBe('');
  expect(ask('play')).toBe('MediaPlayPause');
  vi.spyOn(video, 'paused', 'get').mockReturnValue(false);
  expect(ask('play', 'seekforward')).toBe('');
  expect([ask('pause'), ask('stop')]).toEqual(['MediaPlayPause', 'MediaPlayPause']);
  expect(ask('previoustrack', 'seekbackward')).toBe('MediaTrackPrevious,MediaRewind');
});
