import { expect, test } from 'vitest';
import { countElements } from './countElements';

const draw = (content: string, documentType = '') =>
  `<?xml version="1.0"?>${documentType}<svg xmlns="http://www.w3.org/2000/svg" xmlns:xlink="http://www.w3.org/1999/xlink">${content}</svg>`;
const inAddress = (drawing: string) => `data:image/svg+xml;base64,${btoa(drawing)}`;
const DOT = '<rect width="9" height="9"/>';
const dots = (count: number, attribute: string) => DOT.replace('/>', ` ${attribute}/>`).repeat(count);

/** Six steps, each with eight of the one before it: a quarter of a million. */
const steps = (step: (before: string, id: string) => string) =>
  Array.from({ length: 6 }, (_, index) => step(`s${index}`, `s${index + 1}`)).join('');
const GROUPS = `<g id="s0">${DOT}</g>${steps((before, id) => `<g id="${id}">${`<use href="#${before}"/>`.repeat(8)}</g>`)}`;
const stepsOf = (name: string, inside: (before: string) => string) =>
  `<${name} id="s0">${DOT}</${name}>${steps((before, id) => `<${name} id="${id}">${inside(before)}</${name}>`)}`;
const styled = (rule: (before: string, id: string) => string) =>
  `<style>${steps(rule)}</style>${stepsOf('mask', (before) => `<rect class="${before}"/>`.repeat(8))}<rect class="s6"/>`;

test.for<[what: string, drawing: string, reason: RegExp]>([
  ['groups that show each other', draw(GROUPS), /multiplies/],
  ['another prefix', draw(GROUPS.replaceAll('<use', '<x:use')), /multiplies/],
  ['the older address', draw(GROUPS.replaceAll('href', 'xlink:href')), /multiplies/],
  ['the address in other letters', draw(GROUPS.replaceAll('"#s', '"&#10; #%73')), /multiplies/],
  ['groups that never appear', draw(`<defs>${GROUPS}</defs>`), /multiplies/],
  [
    'the address behind a name',
    draw(GROUPS.replaceAll('"#s', '"&to;s'), '<!DOCTYPE svg [<!ENTITY to "#">]>'),
    /multiplies/,
  ],
  [
    'markup behind a name',
    draw('&a;&a;', `<!DOCTYPE svg [<!ENTITY a '${GROUPS}'>]>`),
    /hides a part of its markup/,
  ],
  [
    'the address that all elements have',
    draw(GROUPS, '<!DOCTYPE svg [<!ATTLIST use href CDATA "#s1">]>'),
    /hides a part of its markup/,
  ],
  [
    'a long text behind a name',
    draw(`<text>${'&a;'.repeat(3_000)}</text>`, `<!DOCTYPE svg [<!ENTITY a "${'x'.repeat(9_000)}">]>`),
    /repeats its texts/,
  ],
  ['patterns', draw(stepsOf('pattern', (before) => dots(8, `fill="url(#${before})"`))), /multiplies/],
  ['masks', draw(stepsOf('mask', (before) => dots(8, `mask="url('#${before}')"`))), /multiplies/],
  [
    'clip paths',
    draw(stepsOf('clipPath', (before) => dots(8, `style="clip-path:url(#${before})"`))),
    /multiplies/,
  ],
  [
    'an inherited fill',
    draw(stepsOf('pattern', (before) => `<g fill="url(#${before})">${DOT.repeat(8)}</g>`)),
    /multiplies/,
  ],
  [
    'markers',
    draw(stepsOf('marker', (before) => `<path d="M0 0${'h1'.repeat(8)}" marker-mid="url(#${before})"/>`)),
    /multiplies/,
  ],
  [
    'one marker at many corners',
    draw(`<marker id="m">${DOT}</marker><path d="M0 0${'h1'.repeat(9_000)}" marker-mid="url(#m)"/>`),
    /multiplies/,
  ],
  [
    'filters that show groups',
    draw(
      `<g id="s0">${DOT}</g>${steps(
        (before, id) =>
          `<filter id="f${id}"><feImage href="#${before}"/></filter><g id="${id}">${dots(8, `filter="url(#f${id})"`)}</g>`,
      )}`,
    ),
    /multiplies/,
  ],
  [
    'many steps of a filter for many elements',
    draw(
      `<filter id="f">${'<feGaussianBlur stdDeviation="9"/>'.repeat(300)}</filter>${dots(300, 'filter="url(#f)"')}`,
    ),
    /multiplies/,
  ],
  ['a style sheet', draw(styled((before, id) => `g .${id} {mask:url(#${before})}`)), /multiplies/],
  [
    'a style sheet that seems to mean others',
    draw(styled((before, id) => `.${id}{content:"}.x{\n;mask:url(#${before})}`)),
    /multiplies/,
  ],
  [
    'escapes in a style',
    draw(stepsOf('mask', (before) => dots(8, `mask="\\75 rl(#${before})"`))),
    /in its styles/,
  ],
  [
    'a mask that is inherited',
    draw(stepsOf('mask', (before) => `<g mask="url(#${before})">${dots(8, 'mask="inherit"')}</g>`)),
    /in its styles/,
  ],
  [
    'a variable that is used three times',
    draw(stepsOf('marker', (before) => `<path d="M0 0h1" style="--a:url(#${before});marker:var(--a)"/>`)),
    /in its styles/,
  ],
  ['a style sheet in an address', draw('<style>@import "data:text/css,*{}";</style>'), /in its styles/],
  ['a style sheet elsewhere', `<?xml-stylesheet href="data:text/css,*{}"?>${draw(DOT)}`, /elsewhere/],
  ['an address that changes', draw('<use><set attributeName="href" to="#s6"/></use>'), /changes/],
  ['a line that changes', draw('<path><set attributeName="d" to="M0 0h1h1"/></path>'), /changes/],
  ['a drawing in an address', draw(`<image href="${inAddress(draw(GROUPS))}"/>`), /multiplies/],
  [
    'a drawing in an address that often appears',
    draw(
      `<image id="a" href=" da&#9;ta:image/svg+xml,${encodeURIComponent(draw(DOT.repeat(99)))}"/>${'<use href="#a"/>'.repeat(11)}`,
    ),
    /multiplies/,
  ],
  ['a circle', draw('<g id="a"><use href="#b"/></g><g id="b"><use href="#a"/></g>'), /multiplies/],
  ['more elements than anyone draws', draw('<g/>'.repeat(200_000)), /too many/],
])('a drawing that multiplies itself by %s is refused', async ([, drawing, reason]) => {
  await expect(countElements(drawing)).rejects.toThrow(reason);
});

const PHOTOGRAPH = 'data:image/png;base64,iVBORw0KGgo=';

test.for<[program: string, drawing: string]>([
  [
    'names for addresses, clip paths that use a shape, and a style sheet',
    `<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE svg PUBLIC "-//W3C//DTD SVG 1.1//EN" "http://www.w3.org/Graphics/SVG/1.1/DTD/svg11.dtd" [
  <!ENTITY ns_svg "http://www.w3.org/2000/svg">
  <!ENTITY ns_xlink "http://www.w3.org/1999/xlink">
]>
<svg version="1.1" xmlns="&ns_svg;" xmlns:xlink="&ns_xlink;" xml:space="preserve">
<style type="text/css">
	.st0{clip-path:url(#SVGID_2_);fill:#FFFFFF;}
	.st1{font-family:'MyriadPro-Regular';}
	.st2{fill:url(#SVGID_3_);}
</style>
<linearGradient id="SVGID_3_"><stop offset="0" style="stop-color:#FFF"/><stop offset="1"/></linearGradient>
${Array.from(
  { length: 200 },
  (_, index) => `<g><defs><rect id="SVGID_${index}1_" width="9" height="9"/></defs>
<clipPath id="SVGID_${index}2_"><use xlink:href="#SVGID_${index}1_" style="overflow:visible;"/></clipPath>
<g style="clip-path:url(#SVGID_${index}2_);"><path class="st2" d="M0 0h9v9z"/></g></g>`,
).join('\n')}
<g class="st0">${'<path class="st2" d="M0 0h9v9z"/>'.repeat(2_000)}</g>
</svg>`,
  ],
  [
    'a filter for the shadow of a shape that is used twice',
    draw(`<defs><path d="M0 0h9v9z" id="path-1"/>
<filter x="-5%" y="-5%" width="110%" height="110%" filterUnits="objectBoundingBox" id="filter-2">
<feOffset dx="0" dy="2" in="SourceAlpha" result="o"/><feGaussianBlur stdDeviation="2" in="o" result="b"/>
<feColorMatrix values="0 0 0 0 0 0 0 0 0 0 0 0 0 0 0 0 0 0 0.5 0" type="matrix" in="b"/></filter></defs>
<g id="Logo"><use fill="black" fill-opacity="1" filter="url(#filter-2)" xlink:href="#path-1"/>
<use fill="#E85D1C" fill-rule="evenodd" xlink:href="#path-1"/></g>`),
  ],
  [
    'a photograph in a pattern',
    draw(`<g clip-path="url(#clip0_1_2)">${'<path d="M0 0h9v9z" fill="white"/>'.repeat(2_000)}
<rect width="200" height="200" fill="url(#pattern0)"/></g><defs>
<pattern id="pattern0" patternContentUnits="objectBoundingBox" width="1" height="1"><use xlink:href="#image0" transform="scale(0.005)"/></pattern>
<clipPath id="clip0_1_2"><rect width="200" height="200" fill="white"/></clipPath>
<image id="image0" width="200" height="200" xlink:href="${PHOTOGRAPH}"/></defs>`),
  ],
  [
    'letters that are used as shapes',
    draw(`<defs><symbol overflow="visible" id="glyph0-1"><path d="M0 0h9v9z"/></symbol></defs>
${'<use xlink:href="#glyph0-1" x="9" y="9"/>'.repeat(300)}`),
  ],
  ['another logo', draw(`<image href="${inAddress(draw(DOT))}"/>`)],
])('a logo with %s still shows', async ([, drawing]) => {
  expect(await countElements(drawing)).toBeGreaterThan(1);
});
