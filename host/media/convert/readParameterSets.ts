import { kindOf, readBoxes } from '../boxes';

/** What a key frame of H.264 says in front of all pictures that follow (SPS and PPS). */
export interface ParameterSets {
  sequence: Buffer;
  pictures: Buffer[];
}

const [SEQUENCE, PICTURE] = [7, 8];
const LAST_SLICE = 5;
/** Where a fragment names the track that comes first, and the number that the picture has there. */
const FIRST_TRACK_AT = 44;
const PICTURE_TRACK = 1;

/** Null for a fragment that begins with no key frame. */
export function readParameterSets(fragment: Buffer): ParameterSets | null {
  const media = readBoxes(fragment).find((box) => kindOf(box) === 'mdat');
  if (!media || fragment.readUInt32BE(FIRST_TRACK_AT) !== PICTURE_TRACK) return null;
  let sequence: Buffer | null = null;
  const pictures: Buffer[] = [];
  for (let at = 8; at + 4 < media.length; ) {
    const unit = media.subarray(at + 4, at + 4 + media.readUInt32BE(at));
    const kind = unit[0]! & 31;
    if (kind <= LAST_SLICE) break;
    if (kind === SEQUENCE) sequence ??= unit;
    if (kind === PICTURE) pictures.push(unit);
    at += 4 + unit.length;
  }
  return sequence && { sequence, pictures };
}
