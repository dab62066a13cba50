import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { STAND_IN_CLIENT } from './StandInSignIn';

/** Lets the app with that data folder sign in at the stand-in cloud. */
export function writeClient(dataDirectory: string): void {
  const { id: client_id, secret: client_secret } = STAND_IN_CLIENT;
  mkdirSync(dataDirectory, { recursive: true, mode: 0o700 });
  writeFileSync(
    join(dataDirectory, 'google-client.json'),
    JSON.stringify({ installed: { client_id, client_secret } }),
    { mode: 0o600 },
  );
}
