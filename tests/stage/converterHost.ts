// A converter in a process of its own, for the test that kills it: takes the address of a stream, and answers with
// that of its conversion.
import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { createConverter } from '../../host/media/convert/createConverter';
import { createMediaRelay } from '../../host/media/createMediaRelay';
import { conversionAddress } from '../../src/native/playerKit/conversionAddress';

const relay = createMediaRelay();
const converter = createConverter(relay);
const server = createServer((request, response) => void converter.answer(request, response));
server.listen(0, '127.0.0.1');
await once(server, 'listening');
const { id } = await relay
  .forPage(new AbortController().signal)
  .open('film', { url: process.argv[2]!, contentType: 'auto' });
const wish = { from: 0, soundDelay: 0, usesGraphicsHardware: false, enlarges: false };
console.log(`http://127.0.0.1:${(server.address() as AddressInfo).port}${conversionAddress(id, wish)}`);
