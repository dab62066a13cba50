import { expect, test } from 'vitest';
import { readInputReport } from '../host/media/convert/readInputReport';
import { readManifest } from '../host/media/dash/readManifest';
import { rewriteManifest } from '../host/media/dash/rewriteManifest';
import { markPieces } from '../host/media/hls/markPieces';
import { describeVariants, readMainPlaylist, readPiecePlaylist } from '../host/media/hls/readPlaylist';
import { rewritePlaylist } from '../host/media/hls/rewritePlaylist';
import { startPlaylistAt } from '../host/media/hls/startPlaylistAt';
import { readCues } from '../host/media/readCues';
import { takeFirstFrame } from '../host/pictures/takeFirstFrame';
import { hasSensitiveUrlCredentials, sanitizeUrl } from '../src/core/logging/redaction';
import { parseXmltvProgrammeBlock } from '../src/epg/xmltv/parseXmltvProgrammeBlock';
import { XmltvDocumentValidator } from '../src/epg/xmltv/XmltvDocumentValidator';
import { normalizeProviderLibrarySearchText } from '../src/library/normalizeProviderLibrarySearchText';
import {
  canonicalizeM3USeriesLocator,
  canonicalizeM3UStreamUrl,
  canonicalizeStreamLocator,
} from '../src/library/playlistIdentity/streamLocator';
import { bitmapType } from '../src/native/bitmapType';
import { playbackAlternativeIdentity } from '../src/player/live/playbackAlternativeIdentity';
import {
  buildLinkvaneConfig,
  getLinkvaneConfigFromUrl,
  getLinkvaneShortLinkUrl,
} from '../src/providers/linkvane/linkvaneConfig';
import { parseM3UFromLinesBatched } from '../src/providers/m3u/parseM3U';
import { cleanServerUrl } from '../src/providers/xtream/xtreamSignIn';
import { isPrivateText } from '../src/screens/settings/diagnostics/redactPrivateTexts';
import { plainSubtitle } from '../src/ui/video/plainSubtitle';

const LETTERS = 200_000;
/** A linear reader takes some 10 ms, one that begins anew at each letter half a minute. */
const PATIENCE_MS = 3_000;

const HOME = new URL('http://tv.test/live/1.m3u8');
const repeat = (text: string) => text.repeat(LETTERS / text.length);

const READERS: Record<string, { read(text: string): unknown; beginnings?: string[]; ends?: string[] }> = {
  'a playlist of a stream': {
    read(text) {
      rewritePlaylist(text, HOME, ({ href }) => href);
      startPlaylistAt(text, 60);
      markPieces(text);
      const main = readMainPlaylist(text, HOME);
      return main ? describeVariants(main) : readPiecePlaylist(text, HOME);
    },
    beginnings: ['#EXT-X-STREAM-INF:', '#EXT-X-KEY:', '#EXTINF:1,\n'],
  },
  'texts beside a film': {
    read: readCues,
    beginnings: ['WEBVTT\n\n', '00:01.000 --> 00:02.000\n'],
  },
  'a manifest': {
    read(text) {
      readManifest(text);
      rewriteManifest(text, HOME, ({ href }) => href);
    },
    beginnings: ['<MPD ', '<MPD><Period><SegmentTemplate media="', '<MPD><BaseURL>'],
    ends: ['!', '>'],
  },
  'a playlist of channels': {
    read: (text) => parseM3UFromLinesBatched(text.split('\n')),
    beginnings: ['#EXTINF:-1 ', '#EXTINF:-1,a\n', '#EXTINF:-1 type="series",'],
  },
  'a guide': {
    read(text) {
      const validator = new XmltvDocumentValidator();
      for (let at = 0; at < text.length; at += 10_000) validator.push(text.slice(at, at + 10_000));
      validator.takeProgrammes().map((programme) => parseXmltvProgrammeBlock(programme));
    },
    beginnings: [
      '<tv>',
      '<tv><programme ',
      '<tv><programme start="20260101000000" stop="20260101010000" channel="a"><title>',
    ],
  },
  'a bitmap': {
    read(text) {
      const bytes = Buffer.from(text, 'latin1');
      bitmapType(bytes);
      takeFirstFrame(bytes);
    },
    beginnings: [
      '\xFF\xD8\xFF',
      'GIF89a1111\0\0\0',
      '\x89PNG\r\n\x1A\n\0\0\0\x01IHDR',
      'RIFF1111WEBPVP8X',
      '\0\0\0\x10ftypavif\0\0\0\0',
      '\0\0\x01\0\xFF\xFF',
    ],
  },
  'a name': {
    read(text) {
      playbackAlternativeIdentity(text);
      normalizeProviderLibrarySearchText(text);
    },
    beginnings: ['DE | ', 'é'],
  },
  'an address': {
    read(text) {
      cleanServerUrl(text);
      canonicalizeStreamLocator(text);
      canonicalizeM3UStreamUrl(text);
      canonicalizeM3USeriesLocator(text);
    },
    beginnings: ['http://', 'http://tv/', 'http://tv/?'],
  },
  'a share link': {
    read(text) {
      getLinkvaneConfigFromUrl(text);
      getLinkvaneShortLinkUrl(text);
      buildLinkvaneConfig(text, text);
    },
    beginnings: ['http://tv/', 'http://tv/?token='],
  },
  'a text for the log': {
    read(text) {
      sanitizeUrl(text);
      hasSensitiveUrlCredentials(text);
      isPrivateText(text);
    },
    beginnings: ['http://tv/', 'http://tv/?', 'no answer from http://'],
  },
  'a subtitle': { read: plainSubtitle },
  'what the converter says': {
    read: readInputReport,
    beginnings: [
      '  Duration: 1:1:',
      '  Stream #0:0: Video: ',
      '  Stream #0:0: Video: h264, yuv(',
      '  title : ',
    ],
  },
};

const REPEATED = [
  'a~A-~1~ ~\n~\0~é~Ã©~/~.~:~-~=~,~|~"~\'~&~%~#~+~\\~;~(~[~{\\~{}~<~>',
  'a=~a="~a=\'~a="b" ~A="b",~a.~a/~a:~a|~&amp;~&#1~%2~?a=1&~token=1&~url(~URI="a",',
  '<a~<a ~<a>~<a/>~</a>~<a:b~<!a~<!--~<!-- >~<!-- -->~<![CDATA[~<?a~<desc ~<Period>~<Period><BaseURL>a/</BaseURL>',
  'http://~http://a/~http://a@~://a@~http%3A%2F%2F~http%3A%2F%2Fa%2F~http%253A%252F%252F',
  '#EXT-X-MEDIA:A=B\n~#EXTINF:1,a S1 E1\nhttp://a/1\n',
].flatMap((texts) => texts.split('~'));

test.each(Object.entries(READERS))(
  '%s is read in proportion to its length, whatever it holds',
  async (_what, reader) => {
    for (const beginning of ['', ...(reader.beginnings ?? [])]) {
      for (const repeated of REPEATED) {
        for (const end of reader.ends ?? ['!']) {
          const text = beginning + repeat(repeated) + end;
          const start = performance.now();
          try {
            await reader.read(text);
          } catch {
            // It may refuse what it reads, as long as it does so at once.
          }
          const took = performance.now() - start;
          expect(took, `${beginning}${repeated}${repeated}…${end}`).toBeLessThan(PATIENCE_MS);
        }
      }
    }
  },
);
