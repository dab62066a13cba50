import { stripCatalogDisplayPrefix } from '../../core/displayText/stripCatalogDisplayPrefix';

const QUALITIES = '4k|uhd|fhd|hd|sd|2160p|1080p|720p|576p|hevc|dv';
const COUNTRIES = 'de|ger|at|ch|en|eng|us|uk|fr|es|it|gr|nl|pt|pl|tr|ru';
const BRACKETED = new RegExp(
  `[\\[({]\\s*(?:${COUNTRIES}|${QUALITIES}|h\\.?26[45]|hdr(?:10)?\\+?)\\s*[\\])}]`,
  'g',
);
const WORDS = new RegExp(
  `\\b(?:${QUALITIES}|hdr(?:10)?(?:\\+(?=\\w))?|full[\\s._-]*hd|h[\\s._-]*26[45]|dolby[\\s._-]*vision)\\b`,
  'g',
);

/** What a name says apart from country and quality: streams that share it show the same. Empty when nothing is left. */
export function playbackAlternativeIdentity(name: string | undefined): string {
  return stripCatalogDisplayPrefix(name ?? '')
    .toLocaleLowerCase()
    .replace(BRACKETED, ' ')
    .replace(WORDS, ' ')
    .replaceAll('+', ' plus ')
    .replace(/[^\p{L}\p{N}]+/gu, ' ')
    .trim();
}
