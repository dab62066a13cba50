const draw = (content: string) =>
  `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 99 99">${content}</svg>`;
const filter = (steps: string) =>
  draw(`<filter id="f">${steps}</filter><rect width="99" height="99" filter="url(#f)"/>`);

const DOUBLING_FILTER = filter(
  Array.from(
    { length: 300 },
    (_, step) => `<feBlend in="s${step}" in2="s${step}" result="s${step + 1}"/>`,
  ).join(''),
);

/** As many dots as the format allows: a gigabyte for whoever unpacks it. */
export const WIDEST_WEBP = Buffer.from('UklGRhQAAABXRUJQVlA4TAgAAAAv/r//D4iICA==', 'base64');

/** They hang a browser or take all of its memory. Whoever hosts a channel's logo can send them. */
export const HOSTILE_PICTURES: readonly (string | Buffer)[] = [
  DOUBLING_FILTER,
  WIDEST_WEBP,
  draw(`<rect width="99" height="99" style="filter:${'drop-shadow(0 0 9px red)'.repeat(30)}"/>`),
  filter('<feTurbulence baseFrequency=".1" numOctaves="1000000"/>'),
];
