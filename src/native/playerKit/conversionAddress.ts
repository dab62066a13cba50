import type { ConversionWish } from './ConvertedItem';

/** Where the host answers with converted media. */
export const CONVERSION_FOLDER = '/converted';

/** The address of a conversion of what the relay has opened by that id. */
export function conversionAddress(id: string, wish: ConversionWish): string {
  const words = Object.entries(wish).filter(([, value]) => value !== undefined);
  return `${CONVERSION_FOLDER}/${id}?${new URLSearchParams(words.map(([name, value]) => [name, `${Number(value)}`]))}`;
}

export function readConversionAddress(address: string): { id: string; wish: ConversionWish } {
  const { pathname, searchParams } = new URL(address, 'http://host');
  const read = (name: keyof ConversionWish) => Number(searchParams.get(name)) || 0;
  const track = (name: keyof ConversionWish) => (searchParams.has(name) ? read(name) : undefined);
  return {
    id: pathname.slice(CONVERSION_FOLDER.length + 1),
    wish: {
      from: read('from'),
      sound: track('sound'),
      subtitles: track('subtitles'),
      soundDelay: read('soundDelay'),
      usesGraphicsHardware: read('usesGraphicsHardware') === 1,
      enlarges: read('enlarges') === 1,
      encodes: read('encodes') === 1,
      makesSmall: read('makesSmall') === 1,
      leavesFields: read('leavesFields') === 1,
    },
  };
}
