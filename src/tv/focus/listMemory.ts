import { rememberTvFocusedElement } from './rememberTvFocus';
import { getTvFocusMemory } from './TvFocusMemory';

const sectionOf = (screenId: string) => `section of ${screenId}`;

/** An item of a list has the focus; the list will return to it. */
export function rememberItemOfList(screenId: string, section: string | undefined, key: string): void {
  const memory = getTvFocusMemory();
  rememberTvFocusedElement(memory, screenId, key);
  rememberTvFocusedElement(memory, sectionOf(screenId), section);
}

/** The item that had the focus last. Nobody waits while the one of another section is looked for. */
export function getEntryKeyOfList(
  screenId: string,
  section: string | undefined,
  itemKeys: readonly string[],
): string | undefined {
  const { lastFocusedElementByScreen: remembered } = getTvFocusMemory();
  const key = remembered.get(screenId);
  const isElsewhere = section !== undefined && remembered.get(sectionOf(screenId)) !== section.trim();
  return key === undefined || (isElsewhere && !itemKeys.includes(key)) ? undefined : key;
}
