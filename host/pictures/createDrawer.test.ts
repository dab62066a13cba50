import { readFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { type Browser, chromium } from 'playwright';
import { afterAll, beforeAll, describe, expect, test } from 'vitest';
import { findChromium } from '../findChromium.mjs';
import { createDrawer } from './createDrawer';

const draw = (content: string, documentType = '') =>
  `<?xml version="1.0"?>${documentType}<svg xmlns="http://www.w3.org/2000/svg" xmlns:xlink="http://www.w3.org/1999/xlink" xmlns:x="http://www.w3.org/2000/svg" viewBox="0 0 99 99">${content}</svg>`;
const inAddress = (drawing: string) => `data:image/svg+xml;base64,${btoa(drawing)}`;
const DOT = '<rect width="99" height="99"/>';
const dots = (count: number, attribute: string) => DOT.replace('/>', ` ${attribute}/>`).repeat(count);

/** Seven steps, each with eight of the one before it: two million. */
const steps = (step: (before: string, id: string) => string) =>
  Array.from({ length: 7 }, (_, index) => step(`s${index}`, `s${index + 1}`)).join('');
const GROUPS = `<g id="s0">${DOT}</g>${steps((before, id) => `<g id="${id}">${`<use href="#${before}"/>`.repeat(8)}</g>`)}`;
const stepsOf = (name: string, inside: (before: string) => string, use: string) =>
  `<${name} id="s0">${DOT}</${name}>${steps((before, id) => `<${name} id="${id}">${inside(before)}</${name}>`)}${dots(1, use)}`;
const patterns = (inside: (before: string) => string) =>
  stepsOf('pattern', inside, 'fill="url(#s7)"').replaceAll(
    '<pattern',
    '<pattern width="99" height="99" patternUnits="userSpaceOnUse"',
  );
const styled = (rule: (before: string, id: string) => string) =>
  `<style>${steps(rule)}</style>${stepsOf('mask', (before) => dots(8, `class="${before}"`), 'class="s7"')}`;
const filtered = (steps: string) => `<filter id="f">${steps}</filter>${dots(1, 'filter="url(#f)"')}`;

const soon = AbortSignal.timeout(600_000);

describe.concurrent('a drawing that would hang the page', () => {
  test.for<[what: string, drawing: string]>([
    ['groups that show each other', draw(GROUPS)],
    ['another prefix', draw(GROUPS.replaceAll('<use', '<x:use'))],
    ['the older address', draw(GROUPS.replaceAll('href', 'xlink:href'))],
    ['groups that never appear', draw(`<defs>${GROUPS}</defs>`)],
    [
      'the address behind a name',
      draw(GROUPS.replaceAll('"#s', '"&to;s'), '<!DOCTYPE svg [<!ENTITY to "#">]>'),
    ],
    ['markup behind a name', draw('&a;&a;', `<!DOCTYPE svg [<!ENTITY a '${GROUPS}'>]>`)],
    ['the address that all elements have', draw(GROUPS, '<!DOCTYPE svg [<!ATTLIST use href CDATA "#s1">]>')],
    [
      'a long text behind a name',
      draw(`<text>${'&a;'.repeat(3_000)}</text>`, `<!DOCTYPE svg [<!ENTITY a "${'x'.repeat(9_000)}">]>`),
    ],
    ['patterns', draw(patterns((before) => dots(8, `fill="url(#${before})"`)))],
    ['an inherited fill', draw(patterns((before) => `<g fill="url(#${before})">${DOT.repeat(8)}</g>`))],
    ['masks', draw(stepsOf('mask', (before) => dots(8, `mask="url(#${before})"`), 'mask="url(#s7)"'))],
    [
      'clip paths',
      draw(
        stepsOf('clipPath', (before) => dots(8, `style="clip-path:url(#${before})"`), 'clip-path="url(#s7)"'),
      ),
    ],
    [
      'markers',
      draw(
        stepsOf('marker', (before) => `<path d="M0 0${'h1'.repeat(8)}" marker-mid="url(#${before})"/>`, '') +
          '<path d="M0 0h1h1" marker-mid="url(#s7)"/>',
      ),
    ],
    [
      'filters that show groups',
      draw(
        `<g id="s0">${DOT}</g>${steps(
          (before, id) =>
            `<filter id="f${id}"><feImage href="#${before}"/></filter><g id="${id}">${dots(8, `filter="url(#f${id})"`)}</g>`,
        )}`,
      ),
    ],
    [
      'many steps of a filter for many elements',
      draw(filtered('<feGaussianBlur stdDeviation="9"/>'.repeat(300)) + dots(300, 'filter="url(#f)"')),
    ],
    ['a style sheet', draw(styled((before, id) => `.${id} {mask:url(#${before})}`))],
    [
      'a drawing in an address that often appears',
      draw(
        `<image id="a" width="9" height="9" href=" da&#9;ta:image/svg+xml,${encodeURIComponent(draw(DOT.repeat(9_999)))}"/>${'<use href="#a"/>'.repeat(999)}`,
      ),
    ],
    ['a circle', draw('<g id="a"><use href="#b"/></g><g id="b"><use href="#a"/></g>')],
    ['more elements than anyone draws', draw(DOT.repeat(400_000))],
    ['elements in each other', draw('<g>'.repeat(20_000) + '</g>'.repeat(20_000))],
    ['more layers than fit into its memory', draw('<g opacity=".9">'.repeat(300) + DOT + '</g>'.repeat(300))],
    ['30 shadows in one style', draw(dots(1, `style="filter:${'drop-shadow(0 0 9px red)'.repeat(30)}"`))],
    ['a filter that looks far', draw(filtered('<feMorphology radius="400"/>'.repeat(9)))],
    ['an endless noise', draw(filtered('<feTurbulence baseFrequency=".1" numOctaves="1000000"/>'))],
  ])('by %s is refused, and the next one comes', async ([, drawing], { expect }) => {
    const toBitmap = createDrawer();
    expect((await toBitmap(Buffer.from(drawing), soon))?.length).toBeUndefined();
    expect((await toBitmap(Buffer.from(draw(DOT)), soon))?.length).toBeGreaterThan(0);
  });
});

const PHOTOGRAPH =
  'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAIAAAACCAIAAAD91JpzAAAAFUlEQVR42mM4oaGhcUKDAUg8e2YDACE4BVEBIxqSAAAAAElFTkSuQmCC';

/** For the browser, which would take those of the computer: each has others. */
const LETTERS_OF_THE_APP = ['latin-700', 'greek-600'].map((name) => {
  const file = `@fontsource/commissioner/files/commissioner-${name}-normal.woff2`;
  const letters = readFileSync(createRequire(import.meta.url).resolve(file), 'base64');
  return `@font-face{font-family:Helvetica;font-weight:700;src:url(data:font/woff2;base64,${letters})}`;
});
const withLetters = (drawing: string) =>
  drawing.replace('<text', `<style>${LETTERS_OF_THE_APP.join('')}</style><text`);

describe('an ordinary logo', () => {
  let browser: Browser;
  beforeAll(async () => {
    browser = await chromium.launch({ executablePath: findChromium() ?? undefined });
  });
  afterAll(() => browser.close());

  test.for<[program: string, drawing: string, encoding?: BufferEncoding]>([
    [
      'names for addresses, clip paths that use a shape, and a style sheet',
      `<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE svg PUBLIC "-//W3C//DTD SVG 1.1//EN" "http://www.w3.org/Graphics/SVG/1.1/DTD/svg11.dtd" [
  <!ENTITY ns_svg "http://www.w3.org/2000/svg">
  <!ENTITY ns_xlink "http://www.w3.org/1999/xlink">
]>
<svg version="1.1" xmlns="&ns_svg;" xmlns:xlink="&ns_xlink;" viewBox="0 0 90 60" xml:space="preserve">
<style type="text/css">
	.st0{clip-path:url(#SVGID_2_);fill:#208040;}
	.st1{font-family:'MyriadPro-Regular';}
	.st2{fill:url(#SVGID_3_);}
</style>
<linearGradient id="SVGID_3_"><stop offset="0" style="stop-color:#F80"/><stop offset="1"/></linearGradient>
<defs><rect id="SVGID_1_" x="9" y="9" width="60" height="30"/></defs>
<clipPath id="SVGID_2_"><use xlink:href="#SVGID_1_" style="overflow:visible;"/></clipPath>
<g class="st0"><circle cx="30" cy="30" r="28"/><path class="st2" d="M40 0h50v60z"/></g>
</svg>`,
    ],
    [
      'a filter for the shadow of a shape that is used twice',
      draw(`<defs><path d="M20 20h50v50z" id="path-1"/>
<filter x="-5%" y="-5%" width="120%" height="120%" filterUnits="objectBoundingBox" id="filter-2">
<feOffset dx="0" dy="6" in="SourceAlpha" result="o"/><feGaussianBlur stdDeviation="2" in="o" result="b"/>
<feColorMatrix values="0 0 0 0 0 0 0 0 0 0 0 0 0 0 0 0 0 0 0.5 0" type="matrix" in="b"/></filter></defs>
<g id="Logo"><use fill="black" fill-opacity="1" filter="url(#filter-2)" xlink:href="#path-1"/>
<use fill="#E85D1C" fill-rule="evenodd" xlink:href="#path-1"/></g>`),
    ],
    [
      'a photograph in a pattern',
      draw(`<g clip-path="url(#clip0_1_2)"><rect width="80" height="80" fill="url(#pattern0)"/></g><defs>
<pattern id="pattern0" patternContentUnits="objectBoundingBox" width="1" height="1"><use xlink:href="#image0" transform="scale(0.5)"/></pattern>
<clipPath id="clip0_1_2"><rect width="60" height="90" rx="20" fill="white"/></clipPath>
<image id="image0" width="2" height="2" xlink:href="${PHOTOGRAPH}"/></defs>`),
    ],
    [
      'letters that are used as shapes',
      draw(`<defs><symbol overflow="visible" id="glyph0-1"><path d="M0 0h9v9z"/></symbol></defs>
${Array.from({ length: 9 }, (_, at) => `<use xlink:href="#glyph0-1" x="${at * 10}" y="${at * 9}"/>`).join('')}`),
    ],
    ['another logo', draw(`<image width="99" height="60" href="${inAddress(draw('<circle r="50"/>'))}"/>`)],
    [
      'an encoding of its own',
      draw('<g id="Weiß"><rect width="99" height="40"/></g><use href="#Weiß" y="50"/>').replace(
        '?>',
        ' encoding="iso-8859-1"?>',
      ),
      'latin1',
    ],
    ['two bytes for each letter', `\ufeff${draw('<circle cx="40" cy="40" r="30" fill="teal"/>')}`, 'utf16le'],
    [
      'letters',
      draw(`<rect width="99" height="40" fill="#205080"/><text x="50" y="32" font-size="32" font-weight="700"
font-family="Helvetica, sans-serif" text-anchor="middle" fill="#fff">NÄλ</text>`),
    ],
  ])('with %s looks as in the browser', async ([, drawing, encoding]) => {
    const bitmap = await createDrawer()(Buffer.from(drawing, encoding), soon);
    const page = await browser.newPage();
    const difference = () =>
      page.evaluate(
        async ([drawn, own]) => {
          const look = async (address: string) => {
            const image = new Image();
            image.src = address;
            await image.decode();
            const context = new OffscreenCanvas(100, 100).getContext('2d')!;
            context.fillStyle = '#f0f';
            context.fillRect(0, 0, 100, 100);
            context.drawImage(image, 0, 0, 100, 100);
            return context.getImageData(0, 0, 100, 100).data;
          };
          const [a, b] = [await look(drawn), await look(own)];
          return a.reduce((sum, value, at) => sum + Math.abs(value - b[at]!), 0) / a.length / 255;
        },
        [
          `data:image/png;base64,${bitmap?.toString('base64')}`,
          `data:image/svg+xml;base64,${Buffer.from(withLetters(drawing)).toString('base64')}`,
        ] as const,
      );
    // Letters that a drawing brings along come after its shapes.
    await expect.poll(difference).toBeLessThan(0.02);
    await page.close();
  });
});

test('letters that the app does not bring are left out', async () => {
  const toBitmap = createDrawer();
  const write = (text: string) =>
    toBitmap(Buffer.from(draw(`${DOT}<text y="50" fill="red">${text}</text>`)), soon);
  expect(await write('بيت')).toEqual(await write(''));
  expect(await write('Дом')).not.toEqual(await write(''));
});
