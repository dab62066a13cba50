import greek from '@fontsource-variable/commissioner/files/commissioner-greek-wght-normal.woff2?url';
import latinExtended from '@fontsource-variable/commissioner/files/commissioner-latin-ext-wght-normal.woff2?url';
import latin from '@fontsource-variable/commissioner/files/commissioner-latin-wght-normal.woff2?url';

// Components without a typeface of their own ask for the system's one, by this name first. No browser that runs the
// app knows a typeface so called, so ours answers, in text fields too.
const SYSTEM_TYPEFACE = '-apple-system';

// What each file holds; characters of other scripts come from the computer's own typefaces.
const FILES = [
  [
    latin,
    'U+0000-00FF,U+0131,U+0152-0153,U+02BB-02BC,U+02C6,U+02DA,U+02DC,U+2000-206F,U+20AC,U+2122,U+2191,U+2193,U+2212,U+2215',
  ],
  [
    latinExtended,
    'U+0100-02BA,U+02BD-02C5,U+02C7-02CC,U+02CE-02D7,U+02DD-02FF,U+1E00-1E9F,U+1EF2-1EFF,U+20A0-20AB,U+20AD-20C0',
  ],
  [greek, 'U+0370-0377,U+037A-037F,U+0384-038A,U+038C,U+038E-03A1,U+03A3-03FF'],
] as const;

/** Ends when all letters are there: text that is drawn earlier would change its width. */
export async function loadTypeface(): Promise<void> {
  const faces = FILES.map(
    ([file, unicodeRange]) =>
      new FontFace(SYSTEM_TYPEFACE, `url("${file}")`, { weight: '500 900', unicodeRange }),
  );
  for (const face of faces) document.fonts.add(face);
  // For what the platform draws itself, such as the on-screen keyboard.
  document.body.style.fontFamily = `${SYSTEM_TYPEFACE}, sans-serif`;
  await Promise.all(faces.map((face) => face.load()));
}
