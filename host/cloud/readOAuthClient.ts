import { closeSync, fstatSync, openSync, readFileSync } from 'node:fs';
import { join } from 'node:path';

/** What the app calls itself at the cloud. */
export interface OAuthClient {
  id: string;
  secret: string;
}

/** As Google's console names it for download, but shorter. */
export const CLIENT_FILE = 'google-client.json';

/** The client that the owner of the data folder has put there; null without one that is fit for use. */
export function readOAuthClient(directory: string, warn: (message: string) => void): OAuthClient | null {
  const path = join(directory, CLIENT_FILE);
  let file: number;
  try {
    file = openSync(path, 'r');
  } catch (error) {
    const { code } = error as NodeJS.ErrnoException;
    if (code !== 'ENOENT') warn(`${path} cannot be read (${code}), and without it there is no sync.`);
    return null;
  }
  try {
    const isOpenToOthers = process.platform !== 'win32' && (fstatSync(file).mode & 0o077) !== 0;
    if (isOpenToOthers) {
      warn(
        `Others can read ${path}, so it is not used, and there is no sync. This helps: chmod 600 "${path}"`,
      );
      return null;
    }
    const { client_id: id, client_secret: secret } = JSON.parse(readFileSync(file, 'utf8')).installed;
    if (typeof id === 'string' && id && typeof secret === 'string' && secret) return { id, secret };
    if (id && !secret) {
      warn(
        `${path} lacks the secret of the client, so there is no sync. Google puts it only into the file that it offers while the client, or a new secret for it, is made.`,
      );
      return null;
    }
  } catch {
    // It is told below.
  } finally {
    closeSync(file);
  }
  warn(`${path} is no client for a desktop app as Google gives it for download, so there is no sync.`);
  return null;
}
