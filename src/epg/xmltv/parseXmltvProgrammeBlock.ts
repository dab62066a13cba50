import { normalizeDisplayText } from '../../core/displayText/normalizeDisplayText';
import { decodeXmlReferences } from '../../library/epgLookup/decodeXmlReferences';
import { parseXMLDate } from './parseXMLDate';
import { plainXmlText } from './plainXmlText';

export interface XmltvProgramme {
  channelId: string;
  start: number;
  end: number;
  title: string;
  description: string;
}

/** Reads what the first element of the name shows; an empty text when there is none. */
function elementReader(name: string): (block: string, from: number) => string {
  const startTag = new RegExp(`<${name}\\b[^>]*>`, 'gi');
  const endTag = new RegExp(`</${name}>`, 'gi');
  const endTagLength = `</${name}>`.length;
  return (block, from) => {
    startTag.lastIndex = from;
    if (!startTag.test(block)) return '';
    endTag.lastIndex = startTag.lastIndex;
    if (!endTag.test(block)) return '';
    const content = block.slice(startTag.lastIndex, endTag.lastIndex - endTagLength);
    return normalizeDisplayText(plainXmlText(content));
  };
}

const readTitle = elementReader('title');
const readDescription = elementReader('desc');

const DOUBLE_QUOTE = 0x22;
const SINGLE_QUOTE = 0x27;

interface ProgrammeAttributes {
  channel: string;
  start: string;
  stop: string;
}

/** Reads up to the first ">", even if that stands in a value. */
function readAttributes(block: string, tagEnd: number): ProgrammeAttributes {
  const attributes = { channel: '', start: '', stop: '' };
  let at = '<programme'.length;
  for (;;) {
    const equals = block.indexOf('=', at);
    if (equals === -1 || equals > tagEnd) return attributes;
    let valueStart = equals + 1;
    let quote = block.charCodeAt(valueStart);
    while (quote !== DOUBLE_QUOTE && quote !== SINGLE_QUOTE) quote = block.charCodeAt(++valueStart);
    const valueEnd = block.indexOf(quote === DOUBLE_QUOTE ? '"' : "'", valueStart + 1);
    if (valueEnd > tagEnd) return attributes;
    const name = block.slice(at, equals).trim();
    const value = block.slice(valueStart + 1, valueEnd);
    if (name === 'channel') attributes.channel = value;
    else if (name === 'start') attributes.start = value;
    else if (name === 'stop') attributes.stop = value;
    at = valueEnd + 1;
  }
}

/**
 * Reads a programme from its text as the validator hands it out; nothing when its channel or times are
 * missing. Programmes of channels outside the filter, which are most, come without their texts.
 */
export function parseXmltvProgrammeBlock(
  block: string,
  channelFilter?: ReadonlySet<string>,
): XmltvProgramme | undefined {
  const tagEnd = block.indexOf('>');
  const attributes = readAttributes(block, tagEnd);
  const channel = decodeXmlReferences(attributes.channel).trim();
  const start = parseXMLDate(attributes.start);
  const end = parseXMLDate(attributes.stop);
  if (!channel || start === undefined || end === undefined || end <= start) return undefined;
  if (channelFilter?.size && !channelFilter.has(channel)) {
    return { channelId: channel, start, end, title: '', description: '' };
  }
  const title = readTitle(block, tagEnd) || 'Unknown Title';
  return { channelId: channel, start, end, title, description: readDescription(block, tagEnd) };
}
