export type Attributes = Partial<Record<string, string>>;

// A name is tried from its first letter alone: from each of them, a long one would take hours.
const ATTRIBUTE = /(?<![A-Z0-9-])([A-Z0-9-]+)=(?:"([^"]*)"|([^",]*))/g;

/** What a tag of a playlist says: `#EXT-X-KEY:METHOD=AES-128,URI="key"`. */
export function readAttributes(tag: string): Attributes {
  const found: Attributes = Object.create(null);
  for (const [, name = '', quoted, plain] of tag.matchAll(ATTRIBUTE)) {
    found[name] = quoted ?? plain;
  }
  return found;
}
