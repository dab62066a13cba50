import { readWebAddress } from '../readWebAddress';
import { escapeMarkup, readMarkup, unescapeMarkup } from './readMarkup';

/** Gives the relay's own address for a folder of the provider's; what lies below it is found below that one. */
export type RenameFolder = (folder: URL) => string;

/** Elements whose text is an address. */
const ADDRESS_ELEMENTS = new Set(['BaseURL', 'Location', 'PatchLocation']);
/** Attributes that hold one. */
const ADDRESS_ATTRIBUTES: Record<string, RegExp> = {
  SegmentTemplate: attribute('media|initialization|index|bitstreamSwitching'),
  SegmentURL: attribute('media|index'),
  Initialization: attribute('sourceURL'),
  RepresentationIndex: attribute('sourceURL'),
  BitstreamSwitching: attribute('sourceURL'),
  Period: attribute('xlink:href'),
  AdaptationSet: attribute('xlink:href'),
  // A clock can be an address, or the time itself.
  UTCTiming: /(\svalue\s*=\s*)(?:"(https?:[^"]*)"|'(https?:[^']*)')/g,
};
/** Each of these can begin with an address of its own, from which all below it count. */
const LEVELS = new Set(['MPD', 'Period', 'AdaptationSet', 'Representation']);

function attribute(names: string): RegExp {
  return new RegExp(`(\\s(?:${names})\\s*=\\s*)(?:"([^"]*)"|'([^']*)')`, 'g');
}

const NOWHERE = 'about:blank';
/** With a scheme, from the root, or up. */
const FAR_AWAY = /^([a-z][a-z\d+.-]*:|\/|\?)|(^|\/)\.\.(\/|$)/i;

/** The manifest with all addresses led through the relay. One that is no web address leads nowhere. */
export function rewriteManifest(document: string, home: URL, rename: RenameFolder): string {
  const result: string[] = [];
  /** From which addresses count, level by level. */
  const bases = [home];
  let hasOwnBase = false;
  let element = '';

  function lead(address: string, base: URL): string {
    const text = unescapeMarkup(address).trim();
    // Short ways down stay as they are: they count from an address that was led through already.
    const isOutermost = element === 'BaseURL' && bases.length === 2;
    if (!isOutermost && !FAR_AWAY.test(text)) return address;
    const url = readWebAddress(text, base);
    if (!url) return NOWHERE;
    const path = url.pathname + url.search;
    // The player fills in what stands between two "$".
    const fixed = path.replace(/[$?].*$/s, '');
    const folder = fixed.slice(0, fixed.lastIndexOf('/') + 1);
    return escapeMarkup(rename(new URL(folder, url)) + path.slice(folder.length));
  }

  function leadText(text: string): string {
    const outer = bases.at(-2) ?? home;
    const url = element === 'BaseURL' && readWebAddress(unescapeMarkup(text), outer);
    // There can be several to choose from; players begin with the first.
    if (url && bases.at(-1) === outer) bases[bases.length - 1] = url;
    return lead(text, outer);
  }

  for (const { source, name, isEnd, isEmpty } of readMarkup(document)) {
    if (name === undefined) {
      const isAddress = ADDRESS_ELEMENTS.has(element) && source.trim() !== '';
      result.push(isAddress ? leadText(source) : source);
      continue;
    }
    element = isEnd || isEmpty ? '' : name;
    if (name === 'BaseURL' && bases.length === 2) hasOwnBase = true;
    if (name === 'Period' && !hasOwnBase) {
      result.push(`<BaseURL>${rename(new URL('.', home))}</BaseURL>`);
      hasOwnBase = true;
    }
    const attributes = isEnd ? undefined : ADDRESS_ATTRIBUTES[name];
    result.push(
      attributes
        ? source.replace(attributes, (_, start, double, single) => {
            return `${start}"${lead(double ?? single, bases.at(-1)!)}"`;
          })
        : source,
    );
    if (!LEVELS.has(name) || isEmpty) continue;
    if (isEnd) bases.pop();
    // Each lies in the one before it. With more of them, an address could grow for ever.
    else if (bases.length > LEVELS.size) break;
    else bases.push(bases.at(-1)!);
  }
  return result.join('');
}
