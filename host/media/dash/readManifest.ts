import type { RelayedTrack, RelayedVideoTrack } from '../../../src/native/mediaRelay';
import { NO_TRACKS, type Tracks } from '../Tracks';
import { readMarkup, readTag } from './readMarkup';

export interface ManifestFacts extends Tracks {
  isLive: boolean;
  duration: number;
}

/** What a DASH manifest tells; null when the document is none, or names nothing that plays. */
export function readManifest(document: string): ManifestFacts | null {
  const tracks = structuredClone(NO_TRACKS);
  let manifest: ReturnType<typeof readTag> | undefined;
  let set: ReturnType<typeof readTag> = {};
  let isNewSet = false;
  for (const { source, name, isEnd } of readMarkup(document)) {
    if (isEnd) continue;
    if (name === 'MPD') manifest = readTag(source);
    if (name === 'AdaptationSet') {
      set = readTag(source);
      isNewSet = true;
    }
    if (name !== 'Representation') continue;
    const facts = { ...set, ...readTag(source) };
    const kind = facts.contentType ?? facts.mimeType?.split('/')[0] ?? '';
    if (kind === 'video') tracks.videoTracks.push(describePicture(facts, tracks.videoTracks.length));
    // One sound in several qualities is one track.
    else if (isNewSet && kind === 'audio')
      tracks.audioTracks.push(describe(facts, tracks.audioTracks.length));
    else if (isNewSet && kind) tracks.subtitleTracks.push(describe(facts, tracks.subtitleTracks.length));
    isNewSet = false;
  }
  if (!manifest || tracks.videoTracks.length + tracks.audioTracks.length === 0) return null;
  const isLive = manifest.type === 'dynamic';
  return { ...tracks, isLive, duration: isLive ? 0 : readDuration(manifest.mediaPresentationDuration) };
}

type Facts = ReturnType<typeof readTag>;

function describe({ codecs, lang, label }: Facts, number: number): RelayedTrack {
  return { number, codec: codecs ?? '', ...(lang && { language: lang }), ...(label && { title: label }) };
}

function describePicture(facts: Facts, number: number): RelayedVideoTrack {
  const [frames = 0, seconds = 1] = (facts.frameRate ?? '').split('/').map(Number);
  return {
    ...describe(facts, number),
    ...(facts.width && facts.height && { width: Number(facts.width), height: Number(facts.height) }),
    ...(frames && { frameRate: frames / seconds }),
    ...(facts.bandwidth && { bitrate: Number(facts.bandwidth) }),
  };
}

/** Seconds of "PT1H2M3.5S". */
function readDuration(text = ''): number {
  const parts = /^P(?:(\d+)D)?T?(?:(\d+)H)?(?:(\d+)M)?(?:([\d.]+)S)?$/.exec(text)?.slice(1) ?? [];
  return parts.reduce((sum, part, index) => sum + Number(part ?? 0) * [86_400, 3600, 60, 1][index]!, 0);
}
