/**
 * Wikimedia, where many logos of channels lie, serves smaller copies of a picture in no other widths. Nobody needs a logo
 * that is wider than the screen.
 */
const SERVED_WIDTHS = [20, 40, 60, 120, 250, 330, 500, 960, 1280, 1920];
const WIDTH_OF_A_LOGO = 500;

/** A copy a little smaller than the one that was asked for looks the same, and a larger one may not be there. */
const servedWidthFor = (asked: number) =>
  SERVED_WIDTHS.find((width) => width >= 0.75 * asked) ?? SERVED_WIDTHS.at(-1);

/** The beginning and the width of "…/commons/thumb/8/81/3sat_2019.svg/640px-3sat_2019.svg.png". */
const COPY = /^(https?:\/\/upload\.wikimedia\.org\/.*\/thumb\/.*\/(?:[^/]*?-)??)(\d+)(?=px-[^/]*$)/i;

/** As in "…/commons/8/81/3sat_2019.svg". */
const ORIGINAL =
  /^(https?:\/\/upload\.wikimedia\.org\/\w+\/\w+\/)([\da-f]\/[\da-f]{2}\/([^/]+\.(?:png|jpe?g|svg)))$/i;

function wikimediaSources(address: string): string[] {
  const [, site, path, file = ''] = ORIGINAL.exec(address) ?? [];
  if (file) {
    const drawn = /svg$/i.test(file) ? '.png' : '';
    // The originals are for browsers, and may be as large as a wall.
    return [`${site}thumb/${path}/${WIDTH_OF_A_LOGO}px-${file}${drawn}`, address];
  }
  const served = address.replace(COPY, (_, start, asked) => `${start}${servedWidthFor(Number(asked))}`);
  const [, , width] = COPY.exec(served) ?? [];
  const smaller = SERVED_WIDTHS.findLast((each) => each < Number(width));
  // Of a picture that is smaller itself there is no such copy.
  return smaller ? [served, served.replace(COPY, `$1${smaller}`)] : [served];
}

const withoutSecondEscape = (text: string) => text.replace(/%25(?=[\da-f]{2})/gi, '%');

/**
 * Where a picture may lie, the likeliest place first. Posters come with their addresses escaped, also those that were
 * escaped before: "a%20b" as "a%2520b". In a query, such a text may be the address of another picture, and meant so.
 */
export function pictureSources(address: string): Set<string> {
  const [path = '', ...query] = address.split(/(?=\?)/);
  const likeliest = withoutSecondEscape(path) + query.join('');
  return new Set([likeliest, address, withoutSecondEscape(address)].flatMap(wikimediaSources));
}
