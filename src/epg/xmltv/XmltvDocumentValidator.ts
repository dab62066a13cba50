import { endAfter, markupEnd, UNFINISHED } from './markup';
import { plainProgrammeEnd } from './plainProgramme';
import { readStartTag, type StartTag } from './readStartTag';
import { validateXmlEntities } from './validateXmlEntities';

/** 4 MiB, in characters: no honest document has a tag or a programme of this length. */
const LONGEST_PART = 4_194_304;

/** Real guides have some ten. Each open element is remembered, and a guide that closed none took 800 MB. */
const MOST_LEVELS = 100;

const FORBIDDEN_CHARACTER = /[\u0000-\u0008\u000b\u000c\u000e-\u001f\ufffe\uffff]/;
const DOCUMENT_TYPE = /^<!DOCTYPE\s+tv[\s>]/i;
const TAG = /^<\/?[A-Za-z_][\w.:-]*(?:\/?>|\s)/;
const END_TAG = /^<\/([\w.:-]+)\s*>$/;
const LESS = 0x3c;
const GREATER = 0x3e;
const SLASH = 0x2f;

/**
 * Takes a guide document in pieces, cut anywhere, and hands out the text of each programme as soon as it is
 * complete. The first fault throws. The programmes are provisional until `finish` has found the document whole.
 */
export class XmltvDocumentValidator {
  readonly #limit: number;
  /** Markup whose end has not arrived, and what came after it. */
  #held = '';
  /** Reading the held text again with every small piece would take quadratic time. */
  #lengthToRead = 0;
  /** A reference that the end of a piece has cut, such as "&am". */
  #openReference = '';
  /** The next "&" of the text that is being read. */
  #nextReference = -1;
  readonly #openElements: string[] = [];
  #rootSeen = false;
  /** Where the open programme begins, or goes on, in the text that is being read. */
  #programmeStart = 0;
  #programmeBeforeThat = '';
  #programmes: string[] = [];

  constructor(limit = LONGEST_PART) {
    this.#limit = limit;
  }

  push(text: string): void {
    if (FORBIDDEN_CHARACTER.test(text)) throw new Error('Invalid XMLTV character');
    this.#held += text;
    if (this.#held.length >= this.#lengthToRead) this.#read();
  }

  /** The programmes that were completed since the last call. */
  takeProgrammes(): string[] {
    const programmes = this.#programmes;
    this.#programmes = [];
    return programmes;
  }

  finish(): void {
    if (this.#held) this.#read();
    if (this.#held || this.#openReference || this.#openElements.length > 0 || !this.#rootSeen) {
      throw new Error('Incomplete XMLTV document');
    }
  }

  #read(): void {
    const text = this.#held;
    this.#nextReference = -1;
    let at = 0;
    while (at < text.length) {
      const end = text.charCodeAt(at) === LESS ? this.#readMarkup(text, at) : this.#readText(text, at);
      if (end === UNFINISHED) break;
      at = end;
    }
    if (text.length - at > this.#limit) throw new Error('XMLTV token exceeds size limit');
    if (this.#isInProgramme()) this.#programmeBeforeThat = this.#programmeUpTo(text, at);
    this.#programmeStart = 0;
    this.#held = text.slice(at);
    this.#lengthToRead = Math.min(this.#held.length * 2, this.#limit + 1);
  }

  #readText(text: string, at: number): number {
    const markup = text.indexOf('<', at);
    const end = markup === -1 ? text.length : markup;
    this.#openReference = this.#checkReferences(text, at, end);
    if (this.#openReference && markup !== -1) throw new Error('Malformed XMLTV entity');
    if (this.#openReference.length > this.#limit) throw new Error('XMLTV entity exceeds size limit');
    if (this.#openElements.length === 0 && /\S/.test(text.slice(at, end))) {
      throw new Error('Invalid XMLTV text outside root');
    }
    return end;
  }

  #readMarkup(text: string, at: number): number {
    if (this.#openReference) throw new Error('Incomplete XMLTV entity');
    if (text.charCodeAt(at + 1) === SLASH) return this.#readEndTag(text, at);
    if (this.#openElements.length === 1) {
      const end = plainProgrammeEnd(text, at);
      if (end !== -1) {
        this.#programmes.push(this.#withinLimit(text.slice(at, end)));
        return end;
      }
    }
    const tag = readStartTag(text, at);
    if (tag) return this.#openElement(tag, text, at);
    if (text.startsWith('<!--', at)) return endAfter(text, '-->', at);
    if (text.startsWith('<?', at)) return endAfter(text, '?>', at);
    if (text.startsWith('<![CDATA[', at)) {
      if (this.#openElements.length === 0) throw new Error('Invalid XMLTV CDATA outside root');
      return endAfter(text, ']]>', at);
    }
    return this.#readOddMarkup(text, at);
  }

  #openElement(tag: StartTag, text: string, at: number): number {
    const { name, attributeNames, end } = tag;
    if (new Set(attributeNames).size < attributeNames.length) throw new Error('Duplicate XMLTV attribute');
    this.#checkReferences(text, at, end);
    const depth = this.#openElements.length;
    if (depth === MOST_LEVELS) throw new Error('XMLTV elements exceed depth limit');
    if (name === 'programme') {
      if (depth !== 1) throw new Error('Invalid XMLTV programme nesting');
      this.#programmeStart = at;
      this.#programmeBeforeThat = '';
    } else if (depth === 0) {
      if (this.#rootSeen || name !== 'tv') throw new Error('Invalid XMLTV root');
      this.#rootSeen = true;
    }
    this.#openElements.push(name);
    return tag.isEmptyElement ? this.#closeElement(text, end) : end;
  }

  #readEndTag(text: string, at: number): number {
    const name = this.#openElements.at(-1);
    if (name === undefined || !text.startsWith(name, at + 2)) return this.#readOddMarkup(text, at);
    const last = at + 2 + name.length;
    return text.charCodeAt(last) === GREATER
      ? this.#closeElement(text, last + 1)
      : this.#readOddMarkup(text, at);
  }

  #closeElement(text: string, end: number): number {
    if (this.#isInProgramme() && this.#openElements.length === 2) {
      this.#programmes.push(this.#programmeUpTo(text, end));
    }
    this.#openElements.pop();
    return end;
  }

  /** What the quick ways do not know: a document type, an end tag with blanks, and every fault. */
  #readOddMarkup(text: string, at: number): number {
    const end = markupEnd(text, at);
    if (end === UNFINISHED) return UNFINISHED;
    const markup = text.slice(at, end);
    if (!this.#rootSeen && DOCUMENT_TYPE.test(markup)) return end;
    if (!TAG.test(markup)) throw new Error('Malformed XMLTV element');
    const closed = END_TAG.exec(markup)?.[1];
    if (!closed) throw new Error('Malformed XMLTV attributes');
    if (closed !== this.#openElements.at(-1)) throw new Error('Mismatched XMLTV element');
    return this.#closeElement(text, end);
  }

  #checkReferences(text: string, from: number, to: number): string {
    if (this.#nextReference < from) {
      const found = text.indexOf('&', from);
      this.#nextReference = found === -1 ? text.length : found;
    }
    if (this.#nextReference >= to && !this.#openReference) return '';
    return validateXmlEntities(text, from, to, this.#openReference);
  }

  #isInProgramme(): boolean {
    return this.#openElements[1] === 'programme';
  }

  #programmeUpTo(text: string, end: number): string {
    return this.#withinLimit(this.#programmeBeforeThat + text.slice(this.#programmeStart, end));
  }

  #withinLimit(programme: string): string {
    if (programme.length > this.#limit) throw new Error('XMLTV programme exceeds size limit');
    return programme;
  }
}

export function createXmltvDocumentValidator(limit?: number): XmltvDocumentValidator {
  return new XmltvDocumentValidator(limit);
}
