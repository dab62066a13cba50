/** The result while the end has not arrived yet. */
export const UNFINISHED = -1;

/** Just after the first `mark`. */
export function endAfter(text: string, mark: string, at: number): number {
  const found = text.indexOf(mark, at);
  return found === -1 ? UNFINISHED : found + mark.length;
}

/** Where a tag or declaration ends, well-formed or not: after the first ">" outside quotes and brackets. */
export function markupEnd(text: string, at: number): number {
  let depth = 0;
  for (let next = at + 1; next < text.length; next++) {
    const character = text[next] as string;
    if (character === '"' || character === "'") {
      next = text.indexOf(character, next + 1);
      if (next === -1) return UNFINISHED;
    } else if (character === '[') depth++;
    else if (character === ']') depth--;
    else if (character === '>' && depth === 0) return next + 1;
  }
  return UNFINISHED;
}
