/** Stands for every selector that is not told apart here. */
export const ANY_ELEMENT = '*';

/** A rule as drawing programs write them: no comments, escapes, or rules inside. */
const PLAIN_RULE = /([^{}"'\\/;]+)\{((?:[^{}"'\\/]|"[^"{}\\\n]*"|'[^'{}\\\n]*')*)\}/y;
const LAST_PART = /(?:^|[\s>+~])([.#@]?[\w-]+)$/;

export interface StyleRule {
  /** The last part of each selector, such as ".shadow", "#back" or "path". */
  selectors: string[];
  declarations: string;
}

export function readStyleSheet(text: string): StyleRule[] {
  const sheet = text.trim();
  const rules: StyleRule[] = [];
  PLAIN_RULE.lastIndex = 0;
  while (PLAIN_RULE.lastIndex < sheet.length) {
    const [, selectors, declarations] = PLAIN_RULE.exec(sheet) ?? [];
    if (selectors === undefined || declarations === undefined)
      return [{ selectors: [ANY_ELEMENT], declarations: sheet }];
    rules.push({
      selectors: selectors.split(',').map((selector) => LAST_PART.exec(selector.trim())?.[1] ?? ANY_ELEMENT),
      declarations,
    });
  }
  return rules;
}
