/** Lets the app keep files of its own in a person's Drive and see no others. */
export const DRIVE_SCOPE = 'https://www.googleapis.com/auth/drive.appdata';

export interface GoogleServices {
  /** Origin of the page where people let the app in. */
  consent: string;
  /** Origin of the tokens. */
  tokens: string;
  /** Origin of the files. */
  drive: string;
}

const PUBLISHED: GoogleServices = {
  consent: 'https://accounts.google.com',
  tokens: 'https://oauth2.googleapis.com',
  drive: 'https://www.googleapis.com',
};

/** One origin can stand in for all of them, to try sync without an account. */
export function googleServicesAt(standIn?: string): GoogleServices {
  return standIn ? { consent: standIn, tokens: standIn, drive: standIn } : PUBLISHED;
}
