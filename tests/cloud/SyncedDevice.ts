import { expect, vi } from 'vitest';
import { createPairingCrypto } from '../../host/cloud/createPairingCrypto';
import type { ProviderProfile } from '../../src/core/providerProfile';
import { clock } from '../../src/native/clock';
import { fileStore } from '../../src/native/fileStore';
import type { VLPGoogleDriveAuth } from '../../src/native/googleDriveAuth';
import { type HttpClient, httpClient } from '../../src/native/httpClient';
import type { SecureStore } from '../../src/native/secureStore';
import { type SqlDatabase, type SqlEngine, sqlEngine } from '../../src/native/sqlEngine';
import type { IptvState } from '../../src/state/createIptvState';
import type { ProviderSyncResult } from '../../src/state/providerSync/ProviderSyncResult';
import type { ProviderSyncStatus } from '../../src/state/providerSync/ProviderSyncState';
import { androidTv } from '../androidTv';
import { memoryKeyValueStore } from '../memoryKeyValueStore';
import type { CloudServer } from './startCloudServer';

const never = new Promise<never>(() => {});
/** A start takes seconds where many tests run at a time. */
const PATIENCE = { timeout: 30_000 };
/** All of a test have one data folder. */
let devicesSoFar = 0;

/** What ends with the process: from the chosen step on nothing that the app asks for is done or answered. */
class Process {
  isDead = false;
  #stepsLeft = Number.POSITIVE_INFINITY;
  readonly #onDeath: () => void;

  constructor(onDeath: () => void) {
    this.#onDeath = onDeath;
  }

  dieAfter(steps: number): void {
    this.#stepsLeft = steps;
  }

  /** Calls of these names change something that outlives the process. */
  wrap<T extends object>(module: T, isStep: (name: string, args: unknown[]) => boolean): T {
    return new Proxy(module, {
      get: (target, name) => {
        const member = Reflect.get(target, name);
        if (typeof member !== 'function') return member;
        return (...args: unknown[]) => {
          if (isStep(String(name), args)) {
            this.#stepsLeft -= 1;
            if (this.#stepsLeft < 0) {
              this.isDead = true;
              this.#onDeath();
            }
          }
          if (this.isDead) return never;
          const answer = Promise.resolve(member.apply(target, args));
          return answer.then((result) => {
            if (this.isDead) return never;
            const isObject = Object.values(result ?? {}).some((each) => typeof each === 'function');
            return isObject ? this.wrap(result, isStep) : result;
          });
        };
      },
    });
  }
}

/** The app's state with sync on one device. It can be killed and started again over what it has stored. */
export class SyncedDevice {
  keyValues = memoryKeyValueStore();
  secrets = new Map<string, string>();
  /** The cloud cannot even be asked who signs in. */
  isOffline = false;
  /** Milliseconds by which its clock is wrong. */
  clockError = 0;
  readonly #cloud: CloudServer;
  readonly #databasePrefix: string;
  #process!: Process;
  /** Resolves when the process has died of `dieAfter`. */
  death!: Promise<void>;
  #token: string | null = null;
  #stop = () => {};
  /** Those that the process has to itself: each is a thread, and ends with it. */
  #connections: SqlDatabase[] = [];
  state!: IptvState;

  constructor(cloud: CloudServer) {
    this.#cloud = cloud;
    devicesSoFar += 1;
    this.#databasePrefix = `device${devicesSoFar}-`;
  }

  /** As its own clock says. */
  readonly now = (): number => Date.now() + this.clockError;

  get isDead(): boolean {
    return this.#process.isDead;
  }

  get sync() {
    return this.state.sync.operations;
  }

  get status(): ProviderSyncStatus {
    return this.state.sync.published.get().providerSyncState!.status;
  }

  get providerNames(): string[] {
    return this.state.profiles.getProfiles().map(({ name }) => name);
  }

  /** The process ends before it does more than so many things that last. */
  dieAfter(steps: number): void {
    this.#process.dieAfter(steps);
  }

  async start(): Promise<void> {
    this.kill();
    let process!: Process;
    this.death = new Promise((resolve) => {
      process = new Process(resolve);
    });
    this.#process = process;
    const isWrite = (name: string) => /^(set|remove|delete|clear)/.test(name);
    const isRequestWithEffect = (_: string, [, options]: unknown[]) =>
      ((options as { method?: string } | undefined)?.method ?? 'GET') !== 'GET';
    vi.resetModules();
    const { installNativeModules } = await import('../../src/native/nativeModules');
    installNativeModules({
      appLifecycle: { current: () => 'active', subscribe: () => () => {} },
      clock: { ...clock, now: this.now },
      deviceFacts: androidTv({ cloudService: this.#cloud.origin }),
      fileStore,
      googleDriveAuth: this.#auth,
      googleDrivePairingCrypto: createPairingCrypto(),
      httpClient: process.wrap<HttpClient>(httpClient, isRequestWithEffect),
      keyValueStore: process.wrap(this.keyValues, isWrite),
      secureStore: process.wrap(this.#secureStore, isWrite),
      sqlEngine: process.wrap(this.#sqlEngine, () => false),
    });
    const { createIptvState } = await import('../../src/state/createIptvState');
    const { createProviderSyncWith } = await import('../../src/sync/controller/createProviderSync');
    const { providerSyncPlatform } = await import('../../src/sync/cloud/googleDriveProviderSyncRuntime');
    const { loadSettings, createSettingsActions } = await import('../../src/core/settings/settingsActions');
    let values = await loadSettings();
    const actions = createSettingsActions((change) => {
      values = change(values);
      state.followSettings({ ...values, ...actions, areRead: true });
    });
    const state = createIptvState({
      isTV: true,
      settings: { ...values, ...actions, areRead: true },
      createProviderSync: createProviderSyncWith(providerSyncPlatform),
      tellOfExpiredLink() {},
    });
    this.state = state;
    this.#stop = state.start();
  }

  kill(): void {
    if (this.#process) this.#process.isDead = true;
    this.#stop();
    this.#stop = () => {};
    for (const connection of this.#connections.splice(0)) void connection.close();
  }

  /** Gives a way back to what the device holds now. */
  async remember(): Promise<() => void> {
    const values = await this.keyValues.getMany(await this.keyValues.getAllKeys());
    const secrets = [...this.secrets];
    return () => {
      this.kill();
      this.keyValues = memoryKeyValueStore(values as Record<string, string>);
      this.secrets = new Map(secrets);
    };
  }

  addProvider(name: string): Promise<void> {
    return this.state.profiles.addProfile(provider(name));
  }

  readonly #auth: VLPGoogleDriveAuth = {
    authorize: async () => {
      if (this.isOffline) throw new Error('No way to the network');
      this.#token ??= this.#cloud.signIn.newAccessToken();
      return this.#token;
    },
    clearToken: async () => {
      this.#token = null;
    },
    disconnect: async () => {},
  };

  readonly #sqlEngine: SqlEngine = {
    open: async (name, options) => {
      const database = await sqlEngine.open(this.#databasePrefix + name, options);
      if (options?.newConnection) this.#connections.push(database);
      return database;
    },
    deleteDatabase: (name) => sqlEngine.deleteDatabase(this.#databasePrefix + name),
  };

  readonly #secureStore: SecureStore = {
    getItem: async (key) => this.secrets.get(key) ?? null,
    setItem: async (key, text) => {
      this.secrets.set(key, text);
    },
    deleteItem: async (key) => {
      this.secrets.delete(key);
    },
  };
}

/** What the device does by itself after its start has ended. */
export async function whenSettled(device: SyncedDevice): Promise<void> {
  await vi.waitFor(() => {
    const { providerSyncState, isProviderSyncing } = device.state.sync.published.get();
    expect(providerSyncState?.status.kind).not.toBe('loading');
    expect(isProviderSyncing).toBe(false);
  }, PATIENCE);
  // Without a way to the cloud, the first look does not wait for what the device itself is still reading.
  await vi.waitFor(async () => {
    await device.sync.checkProviderSyncCloud();
    expect(device.status.kind).not.toBe('loading');
  }, PATIENCE);
}

/** The newcomer shows a code, the member takes it. */
export async function pair(newcomer: SyncedDevice, member: SyncedDevice): Promise<ProviderSyncResult> {
  const shown = await newcomer.sync.beginProviderSyncPairing();
  if (shown.status !== 'pairingCode') return shown;
  const waiting = await newcomer.sync.completeProviderSyncPairing(shown.sessionId);
  const approval = await member.sync.approveProviderSyncPairing(shown.code);
  if (waiting.status !== 'pairingPending' || approval.status !== 'pairingApproved') {
    throw new Error(`The code was not taken: ${JSON.stringify([waiting, approval])}`);
  }
  return newcomer.sync.completeProviderSyncPairing(shown.sessionId);
}

// Nothing answers there, so that no load gets in the way.
export const provider = (name: string): ProviderProfile => ({
  id: name.toLowerCase(),
  name,
  type: 'xtream',
  url: 'http://127.0.0.1:9',
  username: name,
  password: `password of ${name}`,
});
