import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { afterAll, beforeEach, expect, test, vi } from 'vitest';
import { androidTv } from '../../tests/androidTv';
import { startUpdateServer } from '../../tests/updates/startUpdateServer';
import type { VLApkInstaller } from '../native/apkInstaller';
import { installNativeModules } from '../native/nativeModules';
import type { ScriptUpdates } from '../native/scriptUpdates';

vi.mock('../ui/dialogs/AlertHost', () => ({ startAlertHost() {} }));

const server = await startUpdateServer();
afterAll(server.close);
const downloads = join(server.folder, 'redizevodeziz', 'updates', 'download');
mkdirSync(downloads, { recursive: true });
writeFileSync(join(downloads, '..', 'app-tv'), 'the package');

/** What happened, in order. */
let log: string[];
const installer: VLApkInstaller = {};
const scripts: ScriptUpdates = {
  isEnabled: true,
  runtimeVersion: '1.0.0',
  setExtraParam: async (name, value) => void log.push(`${name} ${value}`),
  check: async () => ({ isAvailable: false }),
  fetch: async () => void log.push('fetched'),
  reload: async () => void log.push('reloaded'),
  reportFirstScreen: async () => {},
};
const usual = { ...scripts };
installNativeModules({
  addressOpener: { open: async (address) => void log.push(`opened ${address}`) },
  apkInstaller: installer,
  deviceFacts: androidTv({ updateServer: server.source.server }),
  scriptUpdates: scripts,
});
const { translationService } = await import('../core/i18n/translationService');
const { getStartupPromptsBusy } = await import('../state/startup/startupPrompts');
const { closeAlert, openAlerts } = await import('../ui/dialogs/showAlert');
const { checkAndroidUpdate } = await import('./checkAndroidUpdate');
await translationService.changeLanguage('en');

const offer = (metadata: object | string) =>
  writeFileSync(
    join(downloads, 'android-tv.json'),
    typeof metadata === 'string' ? metadata : JSON.stringify(metadata),
  );
const check = (options?: Parameters<typeof checkAndroidUpdate>[1]) =>
  checkAndroidUpdate(translationService.t, options);
const titles = () => openAlerts().map(({ title }) => title);
function answer(text: string): void {
  const [alert] = openAlerts();
  if (!alert) throw new Error('Nobody asks');
  closeAlert(alert, alert.buttons.find((button) => button.text === text)?.onPress);
}

beforeEach(() => {
  log = [];
  server.requests.length = 0;
  Object.assign(scripts, usual);
  installer.isPlayDistribution = undefined;
  installer.getCurrentVersionCode = async () => '400';
  installer.installApk = undefined;
  offer({ androidVersionCode: 400, runtimeVersion: '1.0.0' });
  return () => {
    for (const alert of openAlerts()) closeAlert(alert, alert.options.onDismiss);
  };
});

const failing = () => Promise.reject(new Error('no network'));
const MANUAL = { force: true, notifyNoUpdate: true };

test.for<[what: string, prepare: () => void, manual: string[], automatic: string[]]>([
  ['nothing newer', () => {}, ['No update available'], []],
  [
    'a newer package, before newer scripts',
    () => {
      offer({ androidVersionCode: 401 });
      scripts.check = async () => ({ isAvailable: true });
    },
    ['App update required'],
    ['App update required'],
  ],
  [
    'newer scripts',
    () => Object.assign(scripts, { check: async () => ({ isAvailable: true }) }),
    ['Update available'],
    ['Update available'],
  ],
  [
    'a server that does not answer',
    () => Object.assign(scripts, { check: failing }),
    ['Update check failed'],
    [],
  ],
  [
    'newer scripts, and of packages only nonsense',
    () => {
      offer('<html>');
      scripts.check = async () => ({ isAvailable: true });
    },
    ['Update available'],
    ['Update available'],
  ],
  [
    'a build without newer scripts, which looks for no package either',
    () => {
      offer({ androidVersionCode: 401 });
      scripts.isEnabled = false;
    },
    ['Updates unavailable'],
    [],
  ],
  ['an app from a store', () => Object.assign(installer, { isPlayDistribution: true }), [], []],
])('%s', async ([, prepare, manual, automatic]) => {
  prepare();
  await check({ autoCheckEnabled: true });
  expect(titles()).toEqual(automatic);
  await check(MANUAL);
  expect(titles()).toEqual([...automatic, ...manual]);
  if (installer.isPlayDistribution || !scripts.isEnabled) expect(server.requests).toEqual([]);
});

test('the automatic check can be switched off, the one by hand cannot', async () => {
  await check({ autoCheckEnabled: false });
  expect(log).toEqual([]);
  await check({ autoCheckEnabled: false, force: true });
  expect(log).toEqual(['target tv']);
  expect(server.requests).toEqual(['/redizevodeziz/updates/download/android-tv.json']);
});

test.for<[metadata: object, version: string]>([
  [{ appVersion: '1.3.0', androidVersionCode: 401 }, '1.3.0 (401)'],
  [{ appVersion: '', runtimeVersion: '', androidVersionCode: '401' }, 'Android (401)'],
  [{ runtimeVersion: '2.0' }, '2.0'],
])('of the package %o people read the version %s', async ([metadata, version]) => {
  offer(metadata);
  await check();
  expect(openAlerts()[0]?.message).toBe(
    `Version ${version} requires a new Android installer. Download and open it now?`,
  );
});

test('newer scripts are fetched and started when people say so; the home screen waits for their answer', async () => {
  scripts.check = async () => ({ isAvailable: true });
  await check();
  expect(getStartupPromptsBusy()).toBe(true);
  answer('Later');
  await vi.waitFor(() => expect(getStartupPromptsBusy()).toBe(false));
  expect(log).toEqual(['target tv']);

  await check();
  answer('Update now');
  await vi.waitFor(() => expect(log).toEqual(['target tv', 'target tv', 'fetched', 'reloaded']));

  scripts.fetch = failing;
  await check();
  answer('Update now');
  await vi.waitFor(() => expect(getStartupPromptsBusy()).toBe(false));
  expect([titles(), log.at(-1)]).toEqual([[], 'target tv']);
});

const ownPackage = `opened ${server.source.server}/redizevodeziz/updates/app-tv`;
const refusal = () =>
  Promise.reject(Object.assign(new Error('signed by another'), { code: 'E_APK_REFUSED' }));

test.for<
  [
    what: string,
    installApk: VLApkInstaller['installApk'],
    metadata: object,
    outcome: string,
    alerts: string[],
  ]
>([
  [
    'is installed',
    async (uri) => void log.push(readFileSync(fileURLToPath(uri), 'utf8')),
    {},
    'the package',
    [],
  ],
  ['is left to the browser without an installer', undefined, {}, ownPackage, []],
  ['is left to the browser when the installer fails', failing, {}, ownPackage, []],
  [
    'is left to the browser when it cannot be downloaded',
    async () => {},
    { downloadUrl: `${server.source.server}/gone.apk` },
    `opened ${server.source.server}/gone.apk`,
    [],
  ],
  ['is no update of this app: nobody is asked to install it by hand', refusal, {}, 'target tv', ['Error']],
])('a package %s', async ([, installApk, metadata, outcome, alerts]) => {
  installer.installApk = installApk;
  offer({ androidVersionCode: 401, ...metadata });
  await check();
  answer('Install APK');
  await vi.waitFor(() => expect([titles(), log.at(-1)]).toEqual([alerts, outcome]));
  if (alerts.length === 0) return;
  expect(openAlerts()[0]?.message).toBe('Unknown error');
  const { fileStore } = await import('../native/fileStore');
  const file = `${await fileStore.cacheDirectory()}RedizevOdeziz-update.apk`;
  expect(await fileStore.info(file)).toEqual({ exists: false, size: null });
  expect(log).not.toContain(ownPackage);
});
