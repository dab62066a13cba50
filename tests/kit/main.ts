import { resolve } from 'node:path';
import { createServer, type Plugin } from 'vite';
import { PICTURE_PATH } from '../../src/native/pictureAddress';
import { sendLogo, sendPoster } from '../provider/pictures';

/** `/logo/3/Name` and `/poster/3/Name`, drawn as the stand-in provider draws its own, and the host's way to them. */
const samplePictures: Plugin = {
  name: 'sample-pictures',
  configureServer({ middlewares }) {
    middlewares.use((request, response, next) => {
      const { pathname, searchParams } = new URL(request.url ?? '/', 'http://kit');
      const address = pathname === PICTURE_PATH ? (searchParams.get('of') ?? '') : pathname;
      const [, kind, id, name = ''] = new URL(address, 'http://kit').pathname.split('/');
      const send = { logo: sendLogo, poster: sendPoster }[kind ?? ''];
      if (send) send(response, decodeURIComponent(name), Number(id));
      else next();
    });
  },
};

// npm run kit [-- PORT]: every part of the kit with sample data.
const server = await createServer({
  configFile: resolve('vite.config.ts'),
  root: resolve('tests/kit/page'),
  cacheDir: resolve('build/kit'),
  plugins: [samplePictures],
  server: { port: Number(process.argv[2] ?? 5180), fs: { allow: [resolve('.')] } },
  logLevel: 'warn',
});
await server.listen();
const [address = ''] = server.resolvedUrls?.local ?? [];
console.log(`The kit on a television  ${address}
The kit on a phone       ${address}?phone
What lies over a film    ${address}?player#film (or one of the other scenes in player/PlayerPage.tsx)
Arrows, Enter and Escape are the remote. Stop it with Ctrl+C.`);
