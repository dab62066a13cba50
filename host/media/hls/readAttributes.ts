export type Attributes = Partial<Record<string, string>>;

/** What a tag of a playlist says: `#EXT-X-KEY:METHOD=AES-128,URI="key"`. */
export function readAttributes(tag: string): Attributes {
  const found: Attributes = Object.create(null);
  for (const [, name = '', quoted, plain] of tag.matchAll(/([A-Z0-9-]+)=(?:"([^"]*)"|([^",]*))/g)) {
    found[name] = quoted ?? plain;
  }
  return found;
}
