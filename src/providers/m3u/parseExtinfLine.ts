/** What an "#EXTINF:" line says of the stream whose address follows. */
export interface M3UEntryInfo {
  name: string;
  /** The part of the name that ids are made from, when it is another text. */
  keyName?: string;
  tvgId?: string;
  tvgName?: string;
  logo?: string;
  group: string;
  groupId?: string;
  mediaType?: 'movie' | 'series';
  tvArchive?: number;
  catchupDays?: number;
  catchupId?: string;
  catchupSource?: string;
}

const PREFIX = '#EXTINF:';

const isDigitOrMinus = (code: number) => (code >= 48 && code <= 57) || code === 45;
const isNameCharacter = (code: number) =>
  (code >= 97 && code <= 122) || (code >= 65 && code <= 90) || isDigitOrMinus(code) || code === 95;

function isBlank(text: string, index: number): boolean {
  const code = text.charCodeAt(index);
  if (code > 32 && code < 127) return false;
  return text[index]!.trim() === '';
}

/**
 * Calls `take` for each `name=value` in order, names in lower case, and gives the place behind the last quoted value.
 * Each character is looked at a bounded number of times: a line may be a million characters of anything.
 */
function readAttributes(text: string, take: (name: string, value: string) => void): number {
  let from = 0;
  let quotedEnd = 0;
  for (
    let equals = text.indexOf('=');
    equals !== -1;
    equals = text.indexOf('=', Math.max(from, equals + 1))
  ) {
    let nameEnd = equals;
    while (nameEnd > from && isBlank(text, nameEnd - 1)) nameEnd -= 1;
    let nameStart = nameEnd;
    let isLowerCase = true;
    for (; nameStart > from; nameStart -= 1) {
      const code = text.charCodeAt(nameStart - 1);
      if (!isNameCharacter(code)) break;
      if (code >= 65 && code <= 90) isLowerCase = false;
    }
    if (nameStart === nameEnd) continue;

    let valueStart = equals + 1;
    while (valueStart < text.length && isBlank(text, valueStart)) valueStart += 1;
    const quote = text[valueStart];
    const closing = quote === '"' || quote === "'" ? text.indexOf(quote, valueStart + 1) : -1;
    let valueEnd = closing;
    if (closing !== -1) {
      valueStart += 1;
      from = closing + 1;
      quotedEnd = from;
    } else {
      valueEnd = valueStart;
      while (valueEnd < text.length && text[valueEnd] !== ',' && !isBlank(text, valueEnd)) valueEnd += 1;
      if (valueEnd === valueStart) continue;
      from = valueEnd;
    }
    const name = text.slice(nameStart, nameEnd);
    take(isLowerCase ? name : name.toLowerCase(), text.slice(valueStart, valueEnd));
  }
  return quotedEnd;
}

const nameAfter = (line: string, comma: number) => (line.slice(comma + 1) || 'Unknown').trim();

function readMediaType(value: string | undefined): M3UEntryInfo['mediaType'] {
  const type = value?.trim().toLowerCase();
  if (type === 'movie' || type === 'vod') return 'movie';
  return type === 'series' ? 'series' : undefined;
}

/** `null` when the line has another shape. */
export function parseExtinfLine(line: string): M3UEntryInfo | null {
  if (!line.startsWith(PREFIX)) return null;
  let durationEnd = PREFIX.length;
  while (isDigitOrMinus(line.charCodeAt(durationEnd))) durationEnd += 1;
  const comma = line.lastIndexOf(',');
  if (durationEnd === PREFIX.length || comma < durationEnd) return null;

  const info: M3UEntryInfo = { name: nameAfter(line, comma), group: 'Unknown' };
  let type: string | undefined;
  let tvgType: string | undefined;
  let contentType: string | undefined;
  let recorded = '';
  const quotedEnd = readAttributes(line.slice(durationEnd, comma), (name, value) => {
    switch (name) {
      case 'tvg-id':
        info.tvgId = value;
        break;
      case 'tvg-name':
        info.tvgName = value;
        break;
      case 'tvg-logo':
        info.logo = value;
        break;
      case 'group-title':
        info.group = value || 'Unknown';
        break;
      case 'group-id':
        info.groupId = value || undefined;
        break;
      case 'type':
        type = value;
        break;
      case 'tvg-type':
        tvgType = value;
        break;
      case 'content-type':
        contentType = value;
        break;
      case 'catchup':
        info.catchupId = value || undefined;
        break;
      case 'catchup-days': {
        const days = Number.parseInt(value, 10);
        info.catchupDays = Number.isNaN(days) ? undefined : days;
        break;
      }
      case 'catchup-source':
        info.catchupSource = value || undefined;
        break;
      case 'tvg-rec':
        recorded = value;
        break;
    }
  });
  const name = nameAfter(line, line.indexOf(',', durationEnd + quotedEnd));
  if (name !== info.name) {
    // Ids were always made from the text after the last comma, and other devices go on making them so.
    info.keyName = info.name;
    info.name = name;
  }
  info.mediaType = readMediaType(type ?? tvgType ?? contentType);
  if (info.catchupId) info.tvArchive = 1;
  else if (recorded && !Number.isNaN(Number(recorded))) info.tvArchive = Number(recorded);
  return info;
}
