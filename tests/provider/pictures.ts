import type { ServerResponse } from 'node:http';
import { escapeXml } from './playlist';
import { sendText } from './reply';

/** Up to three lines of about the same width. */
function lines(text: string): string[] {
  const words = text.split(' ');
  const limit = Math.max(9, Math.ceil(text.length / 3) + 2);
  const result = [''];
  for (const word of words) {
    const line = result.at(-1)!;
    if (line && line.length + word.length >= limit && result.length < 3) result.push(word);
    else result[result.length - 1] = `${line} ${word}`.trim();
  }
  return result;
}

const hueOf = (id: number) => (id * 83) % 360;

const sky = (id: number) =>
  `<defs><linearGradient id="sky" x1="0" y1="0" x2="0" y2="1"><stop offset="0" stop-color="hsl(${hueOf(id)} 55% 58%)"/>
<stop offset="1" stop-color="hsl(${(hueOf(id) + 40) % 360} 60% 14%)"/></linearGradient></defs>`;

export function sendLogo(response: ServerResponse, name: string, id: number): void {
  const initials = name
    .replace(/^[A-Z]{2}: /, '')
    .split(' ')
    .slice(0, 2)
    .map((word) => [...word][0])
    .join('');
  const hue = (id * 47) % 360;
  sendText(
    response,
    `<svg xmlns="http://www.w3.org/2000/svg" width="240" height="160" viewBox="0 0 240 160">
<rect x="10" y="20" width="220" height="120" rx="26" fill="hsl(${hue} 62% 42%)"/>
<text x="120" y="104" font-family="sans-serif" font-weight="700" font-size="64" text-anchor="middle" fill="#fff">${escapeXml(initials)}</text></svg>`,
    'image/svg+xml',
  );
}

/** A poster's sky and mountains, wide and without its text. */
export function sendBackdrop(response: ServerResponse, id: number): void {
  sendText(
    response,
    `<svg xmlns="http://www.w3.org/2000/svg" width="1280" height="720" viewBox="0 0 1280 720">
${sky(id)}
<rect width="1280" height="720" fill="url(#sky)"/><circle cx="${300 + (id % 680)}" cy="190" r="90" fill="#fff" opacity=".75"/>
<path d="M0 470 L${250 + (id % 90)} 260 L560 430 L${860 + (id % 80)} 240 L1280 460 V720 H0Z" fill="hsl(${hueOf(id)} 45% 12%)" opacity=".8"/></svg>`,
    'image/svg+xml',
  );
}

export function sendPoster(response: ServerResponse, name: string, id: number): void {
  const text = lines(name.replace(/ \(\d+\)$/, ''))
    .map((line, index) => `<text x="24" y="${318 + index * 34}">${escapeXml(line)}</text>`)
    .join('');
  sendText(
    response,
    `<svg xmlns="http://www.w3.org/2000/svg" width="300" height="450" viewBox="0 0 300 450">
${sky(id)}
<rect width="300" height="450" fill="url(#sky)"/><circle cx="${70 + (id % 160)}" cy="120" r="46" fill="#fff" opacity=".75"/>
<path d="M0 300 L${60 + (id % 60)} 190 L150 270 L${210 + (id % 40)} 210 L300 290 V450 H0Z" fill="hsl(${hueOf(id)} 45% 12%)" opacity=".8"/>
<g font-family="sans-serif" font-weight="700" font-size="27" fill="#fff">${text}</g></svg>`,
    'image/svg+xml',
  );
}
