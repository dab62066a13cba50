// Builds the page and signs it for installed apps: node host/updates/makeUpdate.mjs KEY-FILE FOLDER
import { createPublicKey, generateKeyPairSync } from 'node:crypto';
import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { buildApp } from '../launch/buildApp.mjs';
import { publishUpdate } from './publishUpdate.mjs';

const ROOT = resolve(import.meta.dirname, '../..');
const [keyFile, folder] = process.argv.slice(2);
if (!keyFile || !folder) {
  console.error(
    'Name the file of the private key, which is made when it is missing, and the folder to publish.',
  );
  process.exit(1);
}
if (!existsSync(keyFile)) {
  const { privateKey } = generateKeyPairSync('ed25519');
  writeFileSync(keyFile, privateKey.export({ type: 'pkcs8', format: 'pem' }), { mode: 0o600 });
}
const privateKey = readFileSync(keyFile, 'utf8');
const { version } = JSON.parse(readFileSync(join(ROOT, 'package.json'), 'utf8'));
await buildApp(ROOT);
await publishUpdate({
  pageDirectory: join(ROOT, 'build', 'page'),
  privateKey,
  runtimeVersion: version,
  createdAt: Date.now(),
  folder,
});
const publicKey = createPublicKey(privateKey).export({ type: 'spki', format: 'der' });
console.log(
  `The update for version ${version} lies in ${folder}. Its apps know the key ${publicKey.toString('base64')}`,
);
