/** An object that never ends must not keep all that follows in memory. */
const MAX_OBJECT_CHARACTERS = 16_777_216;

const OPEN = 123;
const CLOSE = 125;
const QUOTE = 34;
const BACKSLASH = 92;
const OPEN_LIST = 91;
const CLOSE_LIST = 93;

export interface JsonArrayObjectExtractor {
  /** The texts of the objects that this piece completes, in order. */
  push(text: string): string[];
  /** Checks that the input ended between two objects. */
  flush(): void;
}

const isBetweenObjects = (character: string) => character === ',' || character.trim() === '';

/** Most of a list is text between quotes: gives the next place that may end it. */
function skipPlainText(text: string, start: number): number {
  let index = start;
  while (index < text.length) {
    const code = text.charCodeAt(index);
    if (code === QUOTE || code === BACKSLASH) break;
    index += 1;
  }
  return index;
}

/** Cuts the text of a JSON array into the texts of its objects, wherever the pieces are cut. */
export function createJsonArrayObjectExtractor(): JsonArrayObjectExtractor {
  let carried = '';
  let depth = 0;
  let openLists = 0;
  let isInString = false;
  let isEscaped = false;
  let hasStrayContent = false;

  return {
    push(text) {
      const objects: string[] = [];
      let start = 0;
      for (let index = 0; index < text.length; index += 1) {
        if (isInString && !isEscaped) index = skipPlainText(text, index);
        const code = text.charCodeAt(index);
        if (depth === 0) {
          if (code === OPEN) {
            start = index;
            depth = 1;
            hasStrayContent = false;
          } else if (code === OPEN_LIST) openLists += 1;
          else if (code === CLOSE_LIST) openLists -= 1;
          else if (!hasStrayContent && !isBetweenObjects(text[index]!)) hasStrayContent = true;
        } else if (isEscaped) isEscaped = false;
        else if (isInString) {
          if (code === BACKSLASH) isEscaped = true;
          else if (code === QUOTE) isInString = false;
        } else if (code === QUOTE) isInString = true;
        else if (code === OPEN) depth += 1;
        else if (code === CLOSE) {
          depth -= 1;
          if (depth === 0) {
            objects.push(carried + text.slice(start, index + 1));
            carried = '';
          }
        }
      }
      if (depth > 0) carried += text.slice(start);
      if (carried.length > MAX_OBJECT_CHARACTERS) throw new Error('Incomplete JSON object in array payload');
      return objects;
    },
    flush() {
      if (depth > 0) throw new Error('Incomplete JSON object in array payload');
      if (hasStrayContent) throw new Error('Invalid JSON array boundary content');
      // Servers write these lists record by record: one that gives up leaves whole records and no end.
      if (openLists > 0) throw new Error('Incomplete JSON object in array payload');
    },
  };
}
