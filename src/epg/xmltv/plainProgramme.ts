const NAME = '[A-Za-z_][\\w.:-]*';
const REFERENCE = '&(?:amp|lt|gt|quot|apos);';
const TEXT = `[^<&]*(?:${REFERENCE}[^<&]*)*`;
const VALUE = `"[^"<&]*(?:${REFERENCE}[^"<&]*)*"`;

function element(group: string, content: string): string {
  const name = `(?!programme[\\s/>])(?<${group}>${NAME})`;
  return `<${name}(?:\\s+${NAME}=${VALUE})?\\s*(?:/>|>${content}</\\k<${group}>>)`;
}

const CHILD = element('child', TEXT);
const ELEMENT = element('element', `${TEXT}(?:${CHILD}${TEXT})*`);
const PROGRAMME = new RegExp(
  `<programme(?:\\s+(?<attribute>${NAME})=${VALUE}(?![^>]*\\s\\k<attribute>=)){0,8}\\s*>` +
    `${TEXT}(?:${ELEMENT}${TEXT})*</programme>`,
  'y',
);

/**
 * Where a programme ends that is written as nearly all are: up to eight attributes, none twice, and elements in
 * two levels with up to one attribute each. Reading these at one go takes a third of the time that reading them
 * tag by tag does. -1 for every other programme, sound or not.
 */
export function plainProgrammeEnd(text: string, at: number): number {
  PROGRAMME.lastIndex = at;
  return PROGRAMME.test(text) ? PROGRAMME.lastIndex : -1;
}
