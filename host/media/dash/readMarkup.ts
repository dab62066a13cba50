/** A piece of a document; joined in their order the pieces are the document again. */
export interface MarkupToken {
  source: string;
  /** Of a tag, without the prefix of its namespace. */
  name?: string;
  isEnd?: boolean;
  /** The tag ends itself. */
  isEmpty?: boolean;
}

// No part of a document is tried in two ways, or hostile ones would take hours.
const TOKEN =
  /<!--[\s\S]*?-->|<!\[CDATA\[[\s\S]*?\]\]>|<\?[\s\S]*?\?>|<!(?!--|\[CDATA\[)[^>]*>|<(\/?)(?:[\w.-]+:)?([\w.-]+)(?![\w.-])(?:"[^"]*"|'[^']*'|[^"'>])*>|[^<]+/y;
const ATTRIBUTE = /(?<![\w:.-])([\w:.-]+)\s*=\s*(?:"([^"]*)"|'([^']*)')/g;

/** Ends early where the document is broken: looking for the next good place can take for ever. */
export function* readMarkup(document: string): Generator<MarkupToken> {
  const token = new RegExp(TOKEN);
  for (let found = token.exec(document); found; found = token.exec(document)) {
    const [source, slash, name] = found;
    yield name === undefined
      ? { source }
      : { source, name, isEnd: slash === '/', isEmpty: source.endsWith('/>') };
  }
}

const ENTITIES: Record<string, string> = { amp: '&', lt: '<', gt: '>', quot: '"', apos: "'" };

export function unescapeMarkup(text: string): string {
  return text.replace(/&(?:#x([\da-f]{1,6})|#(\d{1,7})|(\w+));/gi, (whole, hex, decimal, name) => {
    if (name) return ENTITIES[name] ?? whole;
    const code = hex ? Number.parseInt(hex, 16) : Number(decimal);
    return code <= 0x10ffff ? String.fromCodePoint(code) : whole;
  });
}

export function escapeMarkup(text: string): string {
  return text.replace(/[&<>"']/g, (character) => `&#${character.charCodeAt(0)};`);
}

/** The attributes of a tag. */
export function readTag(source: string): Partial<Record<string, string>> {
  const found: Partial<Record<string, string>> = Object.create(null);
  for (const [, name = '', double, single] of source.matchAll(ATTRIBUTE)) {
    found[name] = unescapeMarkup(double ?? single ?? '');
  }
  return found;
}
