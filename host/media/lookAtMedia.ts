import { readManifest } from './dash/readManifest';
import { lookAtFile } from './file/lookAtFile';
import { lookAtPlaylist } from './hls/lookAtPlaylist';
import { MediaError } from './MediaError';
import type { MediaAccess, MediaFacts } from './MediaFacts';
import { FORM_BYTES, mediaForm } from './mediaForm';
import { readText } from './readText';
import { lookAtTransport } from './transport/lookAtTransport';

/**
 * Asks for a source as a player would, and holds what it gets for the player.
 * @param duration of a recording, as far as the app knows it
 */
export async function lookAtMedia(url: URL, access: MediaAccess, duration?: number): Promise<MediaFacts> {
  const answer = await access.ask(url, 'bytes=0-');
  access.hold(url, answer);
  const start = await answer.look(FORM_BYTES);
  if (start.length === 0) throw new MediaError('noMedia');
  switch (mediaForm(start)) {
    case 'hls':
      return lookAtPlaylist(answer, access);
    case 'transport-stream':
      return lookAtTransport(url, answer, access, duration);
    case 'file':
      return lookAtFile(url, answer, access);
    case 'dash': {
      const facts = readManifest(await readText(answer));
      if (facts) return { ...facts, form: 'dash', ending: 'mpd' };
    }
  }
  throw new MediaError('noMedia');
}
