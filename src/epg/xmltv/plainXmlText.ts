import { decodeXmlReferences } from '../../library/epgLookup/decodeXmlReferences';

const CDATA_START = '<![CDATA[';
const CDATA_END = ']]>';

function escapeMarkup(text: string): string {
  return text.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;');
}

/** Everything between "<" and ">" goes. One pass each: a title may hold megabytes of "<". */
function withoutSections(text: string): string {
  let plain = '';
  let at = 0;
  for (;;) {
    const start = text.indexOf(CDATA_START, at);
    const end = start === -1 ? -1 : text.indexOf(CDATA_END, start + CDATA_START.length);
    if (end === -1) return plain + text.slice(at);
    plain += text.slice(at, start) + escapeMarkup(text.slice(start + CDATA_START.length, end));
    at = end + CDATA_END.length;
  }
}

function withoutTags(text: string): string {
  let plain = '';
  let at = 0;
  for (;;) {
    const start = text.indexOf('<', at);
    const end = start === -1 ? -1 : text.indexOf('>', start + 2);
    if (end === -1) return plain + text.slice(at);
    plain += text.slice(at, start);
    at = end + 1;
  }
}

/** The text that the content of an element shows: without child elements, its references decoded once. */
export function plainXmlText(content: string): string {
  let text = content;
  if (text.indexOf('<') !== -1) text = withoutTags(withoutSections(text));
  return decodeXmlReferences(text).trim();
}
