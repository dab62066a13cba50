import { connectToHost } from '../native/host/connectToHost';
import { SIGN_PATH } from '../native/host/greeting';
import { installNativeModules } from '../native/nativeModules';
import { loadTypeface } from '../ui/typeface';
import { showHostNotice } from './hostNotice';
import { startAnewAfterDamage } from './startAnewAfterDamage';

const TRY_AGAIN_MS = 1_000;
const ELSEWHERE = 'elsewhere';

let hostIsGone = false;

const askForSign = () =>
  fetch(SIGN_PATH)
    .then((reply) => (reply.ok ? reply.text() : null))
    .catch(() => null);
const signAtStart = askForSign();

/** Another program may have taken the port of a host that has ended, and must not put its own page in place of ours. */
async function isHostThere(): Promise<boolean> {
  const sign = await signAtStart;
  return sign !== null && (await askForSign()) === sign;
}

/** The host's modules must be in place before any other module of the app loads. */
async function start(): Promise<void> {
  // Asked for before the app can listen, so that no key reaches it once its host is gone.
  for (const event of ['keydown', 'keyup']) {
    window.addEventListener(event, (key) => hostIsGone && key.stopImmediatePropagation(), { capture: true });
  }
  const connection = await connectToHost(new WebSocket(`ws://${location.host}/`));
  if (!connection) return tellOfEnd(navigator.language.slice(0, 2));
  const { modules, lost, damaged } = connection;
  installNativeModules(modules);
  document.documentElement.lang = modules.deviceFacts?.locales()[0]?.languageCode ?? 'en';
  lost.then((loss) => {
    const language = document.documentElement.lang;
    // The app must stop altogether, its timers and its sound too: only a new page does that.
    if (loss === 'takenOver') location.replace(`/?${ELSEWHERE}=${language}`);
    else tellOfEnd(language);
  });
  damaged.then(startAnewAfterDamage);
  await import('./entry');
}

/** The next start has another address. Where only the connection has failed, the page loads again once it is back. */
function tellOfEnd(language: string): void {
  hostIsGone = true;
  for (const media of document.querySelectorAll<HTMLMediaElement>('video, audio')) media.pause();
  showHostNotice('gone', language);
  setTimeout(loadAgain, TRY_AGAIN_MS);
}

async function loadAgain(): Promise<void> {
  if (await isHostThere()) location.reload();
  else setTimeout(loadAgain, TRY_AGAIN_MS);
}

const elsewhere = new URLSearchParams(location.search).get(ELSEWHERE);
if (elsewhere === null) start();
else {
  loadTypeface().catch(() => {});
  showHostNotice('takenOver', elsewhere, async () => {
    if (await isHostThere()) location.replace('/');
    else showHostNotice('gone', elsewhere);
  });
}
