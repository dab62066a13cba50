import { MediaError } from './MediaError';
import type { ProviderAnswer } from './ProviderAnswer';

/** The playlist of a whole day takes a tenth of this. */
const MOST_BYTES = 16 * 1024 * 1024;

/** The whole of a playlist or manifest, without the mark that some editors put in front. */
export async function readText(answer: ProviderAnswer): Promise<string> {
  const bytes = await answer.look(MOST_BYTES);
  if (bytes.length >= MOST_BYTES) throw new MediaError('noMedia');
  return bytes
    .toString()
    .replace(/^\ufeff/, '')
    .trimStart();
}
