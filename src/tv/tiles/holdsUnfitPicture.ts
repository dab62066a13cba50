import { bitmapType } from '../../native/bitmapType';

/**
 * Whether an address itself holds what is no picture, or one that could hang the page: a drawing, or too many dots.
 * Browsers show it without asking anybody. All others come from the host, which has looked at them.
 */
export function holdsUnfitPicture(address: string): boolean {
  // The browser's own reading counts: it leaves out blanks and writes letters as bytes.
  const url = URL.canParse(address) ? new URL(address) : null;
  if (url?.protocol !== 'data:') return false;
  url.hash = '';
  const [head = ''] = url.href.split(',', 1);
  const content = url.href
    .slice(head.length + 1)
    .replace(/%([\da-f]{2})/gi, (_, code) => String.fromCharCode(Number.parseInt(code, 16)));
  try {
    const letters = /;\s*base64\s*$/i.test(head) ? atob(content) : content;
    const bytes = new Uint8Array(letters.length);
    // Whatever takes the letters one by one for itself holds up each tile for twenty times as long.
    for (let at = 0; at < letters.length; at++) bytes[at] = letters.charCodeAt(at);
    return !bitmapType(bytes);
  } catch {
    return true;
  }
}
