const tags = new WeakMap<Element, number>();
let lastTag = 0;

/**
 * The native tag of a mounted element, or of a focus event's target: a whole number above 0 that no other element
 * ever gets.
 */
export function tagOf(element: unknown): number | undefined {
  if (typeof Element === 'undefined' || !(element instanceof Element) || !element.isConnected)
    return undefined;
  let tag = tags.get(element);
  if (tag === undefined) {
    lastTag += 1;
    tag = lastTag;
    tags.set(element, tag);
  }
  return tag;
}
