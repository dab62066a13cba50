import type { CloudFile } from './StandInDrive';

interface Matcher {
  matches(file: CloudFile): boolean;
  /** Answered from an index that learns late of what is new or gone. */
  isByName: boolean;
}

const TERM =
  /^(?:name ?= ?'([^']*)'|name contains '([^']*)'|createdTime > '([^']*)'|trashed ?= ?false|'appDataFolder' in parents)$/;

/** Reads the searches that apps send here: terms joined by "and", one of them perhaps names in brackets. */
export function matcherOf(text: string): Matcher | null {
  const groups = text.split(' and ').map((group) => group.replace(/^\((.*)\)$/, '$1').split(' or '));
  if (!groups.flat().every((term) => TERM.test(term))) return null;
  const holds = (file: CloudFile, term: string) => {
    const [, name, beginning, time] = TERM.exec(term) ?? [];
    if (name !== undefined) return file.name.toLowerCase() === name.toLowerCase();
    if (beginning !== undefined) return beginsWith(file.name, beginning);
    return time === undefined || file.createdTime > time;
  };
  return {
    matches: (file) => groups.every((terms) => terms.some((term) => holds(file, term))),
    isByName: /\bname\b/.test(text),
  };
}

/** A beginning that ends in the middle of a number is not found. */
function beginsWith(name: string, beginning: string): boolean {
  const isCutNumber = /\d$/.test(beginning) && /^\d/.test(name.slice(beginning.length));
  return name.toLowerCase().startsWith(beginning.toLowerCase()) && !isCutNumber;
}
