import { setImmediate as nextTurn } from 'node:timers/promises';
import { SaxesParser, type SaxesTagPlain } from 'saxes';
import { readEntities } from './readEntities';
import { withoutBreaks } from './readStyleAddresses';

/** The browser needs a second for these. */
const MOST_ELEMENTS = 100_000;

/** The host answers others while it reads. */
const LETTERS_AT_ONCE = 65_536;

/** All other elements only mention what their address leads to. */
const SHOWS_ITS_ADDRESS = new Set(['use', 'pattern', 'feImage']);
const LINES = new Set(['d', 'points']);
const ANIMATION = new Set(['animate', 'set']);
const CHANGES_SIZE = /^attributeName:(?:.*(?:href|class)|\s*(?:d|points))\s*$|url\(|\binherit\b/i;
const INNER_DRAWING = /^\s*data:\s*image\/svg/i;

export interface DrawnElement {
  name: string;
  id: string;
  /** All by which a rule of a style sheet may name it alone. */
  selectors: string[];
  /** Declarations, one attribute each. */
  styles: string[];
  /** Addresses of other elements that appear here. */
  shows: string[];
  /** Addresses that hold a drawing of their own. */
  innerDrawings: string[];
  /** Its line has no more corners. */
  lineLength: number;
  children: DrawnElement[];
}

export interface Drawing {
  elements: DrawnElement[];
  styleSheets: string[];
}

/** Throws for what the browser would not draw either, and for more than it can. */
export async function readDrawing(text: string): Promise<Drawing> {
  const parser = new SaxesParser();
  const elements: DrawnElement[] = [];
  const open: DrawnElement[] = [];
  const styleSheets: string[] = [];

  parser.on('doctype', (declaration) => {
    parser.ENTITIES = readEntities(declaration, parser.ENTITIES);
  });
  parser.on('processinginstruction', ({ target }) => {
    if (target === 'xml-stylesheet') throw new Error('The drawing has its styles elsewhere');
  });
  parser.on('opentag', (tag) => {
    if (elements.length === MOST_ELEMENTS) throw new Error('The drawing has too many elements');
    const element = describe(tag);
    open.at(-1)?.children.push(element);
    open.push(element);
    elements.push(element);
    if (element.name === 'style') styleSheets.push('');
  });
  parser.on('closetag', () => void open.pop());
  const readStyle = (part: string) => {
    if (open.at(-1)?.name === 'style') styleSheets.push(styleSheets.pop() + part);
  };
  parser.on('text', readStyle);
  parser.on('cdata', readStyle);

  for (let at = 0; at < text.length; at += LETTERS_AT_ONCE) {
    if (at > 0) await nextTurn();
    parser.write(text.slice(at, at + LETTERS_AT_ONCE));
  }
  parser.close();
  return { elements, styleSheets };
}

function describe(tag: SaxesTagPlain): DrawnElement {
  const name = withoutPrefix(tag.name);
  const element: DrawnElement = {
    name,
    id: '',
    selectors: [name],
    styles: [],
    shows: [],
    innerDrawings: [],
    lineLength: 0,
    children: [],
  };
  for (const [prefixed, value] of Object.entries(tag.attributes)) {
    const attribute = withoutPrefix(prefixed);
    if (prefixed === 'id') element.id = value;
    if (prefixed === 'class') element.selectors.push(...value.split(/\s+/).map((word) => `.${word}`));
    if (LINES.has(attribute)) element.lineLength += value.length;
    else if (INNER_DRAWING.test(withoutBreaks(value))) element.innerDrawings.push(value);
    else if (attribute === 'href' && SHOWS_ITS_ADDRESS.has(name)) element.shows.push(value);
    else element.styles.push(attribute === 'style' ? value : `${attribute}:${value}`);
  }
  element.selectors.push(`#${element.id}`);
  if (ANIMATION.has(name) && element.styles.some((style) => CHANGES_SIZE.test(style)))
    throw new Error('The drawing changes what it shows');
  return element;
}

function withoutPrefix(name: string): string {
  return name.slice(name.indexOf(':') + 1);
}
