import { type DrawnElement, readDrawing } from './readDrawing';
import { fragmentOf, readStyleAddresses } from './readStyleAddresses';
import { ANY_ELEMENT, readStyleSheet } from './readStyleSheet';

/** What elements may add by showing each other: ten in ten in ten, ten times over, would last for hours. */
const MOST_ADDED = 1_000;

/** It holds colours alone. */
const GRADIENT = /Gradient$/;

/** What an element is filled, cut or marked with. */
interface Use {
  target: DrawnElement;
  isInherited: boolean;
}

/** What appears in the place of an element. */
interface Extent {
  elements: number;
  /** Those among them that are written there. */
  written: number;
  /** At most. A marker appears at each. */
  corners: number;
}

const ENDLESS: Extent = { elements: Number.POSITIVE_INFINITY, written: 0, corners: Number.POSITIVE_INFINITY };

/**
 * How many elements the browser draws. Throws for a drawing that multiplies itself, for one that hides a part of itself
 * from the count, and for what the browser would not draw either.
 */
export async function countElements(text: string, isInner = false): Promise<number> {
  const { elements, styleSheets } = await readDrawing(text);
  const byId = new Map<string, DrawnElement>();
  const innerElements = new Map<DrawnElement, number>();
  for (const element of elements) {
    if (element.id && !byId.has(element.id)) byId.set(element.id, element);
    for (const address of element.innerDrawings) {
      if (isInner) throw new Error('A drawing in a drawing holds a third');
      const inner = await countElements(await (await fetch(address)).text(), true);
      innerElements.set(element, (innerElements.get(element) ?? 0) + inner);
    }
  }

  const findUses = (declarations: string): Use[] =>
    readStyleAddresses(declarations).flatMap(({ id, isInherited }) => {
      const target = byId.get(id);
      return target && !GRADIENT.test(target.name) ? { target, isInherited } : [];
    });
  const rules = new Map<string, Use[][]>();
  for (const { selectors, declarations } of styleSheets.flatMap(readStyleSheet)) {
    const uses = findUses(declarations);
    if (uses.length === 0) continue;
    for (const selector of new Set(selectors)) {
      if (!rules.has(selector)) rules.set(selector, []);
      rules.get(selector)?.push(uses);
    }
  }

  const extents = new Map<DrawnElement, Extent>();
  const used = new Set<DrawnElement>();
  let usesLeft = elements.length + MOST_ADDED;

  function extentOf(element: DrawnElement): Extent {
    const known = extents.get(element);
    if (known) return known;
    // Whoever asks before it is known is a part of it.
    extents.set(element, ENDLESS);
    const written = 1 + (innerElements.get(element) ?? 0);
    const extent = { elements: written, written, corners: 2 + element.lineLength };
    const add = ({ elements, corners }: Extent) => {
      extent.elements += elements;
      extent.corners += corners;
    };
    for (const child of element.children) {
      add(extentOf(child));
      extent.written += extentOf(child).written;
    }
    for (const address of element.shows) {
      const shown = byId.get(fragmentOf(address));
      if (shown) add(extentOf(shown));
    }
    const inside = { ...extent };
    const selectors = [ANY_ELEMENT, ...element.selectors];
    for (const { target, isInherited } of [
      ...element.styles.flatMap(findUses),
      ...selectors.flatMap((selector) => rules.get(selector) ?? []).flat(),
    ]) {
      usesLeft--;
      if (usesLeft < 0) throw new Error('The drawing multiplies itself');
      const times = target.name === 'marker' ? inside.corners : isInherited ? inside.elements : 1;
      extent.elements += extentOf(target).elements * times;
      used.add(target);
    }
    extents.set(element, extent);
    return extent;
  }

  const [root] = elements;
  if (!root) throw new Error('The drawing is empty');
  const { elements: drawn, written } = extentOf(root);
  // What others are filled or cut with does not appear where it is written.
  const added = [...used].reduce((sum, target) => sum - extentOf(target).written, drawn - written);
  if (added > MOST_ADDED) throw new Error('The drawing multiplies itself');
  return drawn;
}
