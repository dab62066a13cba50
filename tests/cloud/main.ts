import { resolve } from 'node:path';
import { parseArgs } from 'node:util';
import { startCloudServer } from './startCloudServer';
import { writeClient } from './writeClient';

// npm run cloud: provider sync on one computer, without an account at a real cloud.
const { values } = parseArgs({ options: { port: { type: 'string', default: '8095' } } });
const cloud = await startCloudServer({ port: Number(values.port) }).catch((error) => {
  if (error.code !== 'EADDRINUSE') throw error;
  console.error(`Port ${values.port} is taken. Name another one: npm run cloud -- --port 8096`);
  process.exit(1);
});

/** The data folder of an app that this cloud knows. */
function prepareApp(name: string): string {
  const folder = resolve('build/cloud', name);
  writeClient(folder);
  return folder;
}

const start = `VELMORA_CLOUD_SERVICE=${cloud.origin} npm start -- --data`;
console.log(`The stand-in cloud runs at ${cloud.origin}. Stop it with Ctrl+C; what it holds is gone then.

Start two apps on it, each in a terminal of its own:

  ${start} "${prepareApp('television')}"
  ${start} "${prepareApp('phone')}" --device phone

Give the television a provider ("npm run provider" has some). In its settings, connect the cloud and create a backup.
Then connect the phone and pair it: it shows a code to type on the television.`);
