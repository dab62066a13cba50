/*
 * Writes the page that ends a sign-in in the browser. The outcome picks a title and a text, the
 * browser's language header picks their translation, and both go into one self-contained HTML
 * document that loads nothing further. Each call completes the response, so nothing else may have
 * been written to it before.
 */
import type { ServerResponse } from 'node:http';

/** How a sign-in went, for the person in front of the browser. */
export type Answer = 'connected' | 'refused' | 'failed' | 'outdated';

type Texts = Record<Answer, readonly [title: string, text: string]>;

/**
 * The keys are two-letter language codes, compared with the shortened entries of the header and
 * also written into the page's lang attribute. The entry "en" must stay, as it is the fallback.
 */
const TEXTS: Record<string, Texts> = {
  en: {
    connected: ['Velmora is connected', 'You can close this page and go on in Velmora.'],
    refused: ['Velmora is not connected', 'Nothing has changed. You can connect it in Velmora at any time.'],
    failed: ['That did not work', 'Please connect once more in Velmora.'],
    outdated: ['This page is out of date', 'Please connect once more in Velmora.'],
  },
  de: {
    connected: ['Velmora ist verbunden', 'Du kannst diese Seite schließen und in Velmora weitermachen.'],
    refused: [
      'Velmora ist nicht verbunden',
      'Es hat sich nichts geändert. Du kannst Velmora jederzeit verbinden.',
    ],
    failed: ['Das hat nicht geklappt', 'Bitte verbinde dich in Velmora noch einmal.'],
    outdated: ['Diese Seite ist veraltet', 'Bitte verbinde dich in Velmora noch einmal.'],
  },
  fr: {
    connected: ['Velmora est connecté', 'Vous pouvez fermer cette page et continuer dans Velmora.'],
    refused: [
      'Velmora n’est pas connecté',
      'Rien n’a changé. Vous pouvez le connecter à tout moment dans Velmora.',
    ],
    failed: ['La connexion a échoué', 'Veuillez recommencer dans Velmora.'],
    outdated: ['Cette page n’est plus valable', 'Veuillez recommencer dans Velmora.'],
  },
  el: {
    connected: ['Το Velmora συνδέθηκε', 'Μπορείς να κλείσεις αυτή τη σελίδα και να συνεχίσεις στο Velmora.'],
    refused: ['Το Velmora δεν συνδέθηκε', 'Δεν άλλαξε τίποτα. Μπορείς να το συνδέσεις όποτε θέλεις.'],
    failed: ['Η σύνδεση απέτυχε', 'Δοκίμασε ξανά από το Velmora.'],
    outdated: ['Αυτή η σελίδα δεν ισχύει πια', 'Δοκίμασε ξανά από το Velmora.'],
  },
};

/** The first of the browser's languages that the app speaks. */
function languageFor(accepted = ''): string {
  // Region and weight are cut off, and the order in the header decides: "pt-BR, fr;q=0.8,
  // en;q=0.5" becomes pt, fr, en, and the answer is fr. A missing header gives one empty entry,
  // which ends at English.
  const wanted = accepted.split(',').map((entry) => entry.trim().slice(0, 2).toLowerCase());
  return wanted.find((language) => Object.hasOwn(TEXTS, language)) ?? 'en';
}

export function sendAnswerPage(response: ServerResponse, answer: Answer, acceptedLanguages?: string): void {
  const language = languageFor(acceptedLanguages);
  const [title, text] = TEXTS[language]![answer];
  // A refusal or a failure is still a valid outcome and goes out with 200. The policy lets through
  // just what the page below has, its inline style and its data: icon. The address can carry the
  // authorization code, so it is not passed on as a referrer. Closing the connection leaves no
  // idle socket that would hold up the end of the server.
  response.writeHead(answer === 'outdated' ? 400 : 200, {
    'Content-Type': 'text/html; charset=utf-8',
    'Content-Security-Policy': "default-src 'none'; style-src 'unsafe-inline'; img-src data:",
    'Cache-Control': 'no-store',
    'Referrer-Policy': 'no-referrer',
    Connection: 'close',
  });
  // Language, title and text all come from TEXTS and not from the request, so they go in
  // unescaped; a new text with "<" or "&" would have to be written as HTML. The empty icon keeps
  // browsers from asking this server for one, which would arrive as another answer to the sign-in.
  response.end(`<!doctype html>
<html lang="${language}">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<meta name="color-scheme" content="dark">
<title>${title}</title>
<link rel="icon" href="data:,">
<style>
  body { display: grid; place-items: center; min-height: 100vh; margin: 0; background: #07070a; color: #f5f5f7;
    font: 1.125rem/1.5 system-ui, sans-serif; }
  main { max-width: 26rem; padding: 2rem; text-align: center; }
  svg { width: 5.5rem; margin-bottom: 1.5rem; }
  h1, p { text-wrap: balance; }
  h1 { margin: 0 0 .5rem; font-size: 1.75rem; line-height: 1.25; }
  p { margin: 0; color: #a0a0ad; }
</style>
<main>
  <svg viewBox="0 0 96 96" aria-hidden="true">
    <rect width="96" height="96" rx="16" fill="#22416b"/>
    <g fill="none" stroke-width="15" stroke-linecap="round">
      <path stroke="#f5f5f7" d="M26 28l22 41"/><path stroke="#e85d1c" d="M70 28L48 69"/>
    </g>
  </svg>
  <h1>${title}</h1>
  <p>${text}</p>
</main>
</html>`);
}
