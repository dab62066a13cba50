// Every test file has a device of its own: the host's modules over a fresh data folder.
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll } from 'vitest';
import { createLinks } from '../host/device/createLinks';
import { createNetworkState } from '../host/device/createNetworkState';
import { installNativeModules } from '../src/native/nativeModules';
import { androidTv } from './androidTv';
import { createHostModules } from './createHostModules';

const dataDirectory = mkdtempSync(join(tmpdir(), 'velmora-test-'));
const { close, ...modules } = createHostModules({ dataDirectory });
installNativeModules({
  ...modules,
  appLifecycle: { current: () => 'active', subscribe: () => () => {} },
  deviceFacts: androidTv(),
  links: createLinks(null).links,
  networkState: createNetworkState(),
});

afterAll(async () => {
  await close();
  rmSync(dataDirectory, { recursive: true, force: true });
});
