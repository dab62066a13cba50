import type { ComponentType } from 'react';
import type { AddressOpener } from './addressOpener';
import type { AirPlayRoutePicker } from './airPlayRoutePicker';
import type { VLAndroidTvPreview } from './androidTvPreview';
import type { VLApkInstaller } from './apkInstaller';
import type { AppLifecycle } from './appLifecycle';
import type { AppWindow } from './appWindow';
import type { CastSender } from './castSender';
import type { Clock } from './clock';
import type { CryptoService } from './crypto';
import type { DeviceFacts } from './deviceFacts';
import type { FileStore } from './fileStore';
import type { VLPGoogleDriveAuth } from './googleDriveAuth';
import type { VLPGoogleDrivePairingCrypto } from './googleDrivePairingCrypto';
import type { Gunzip } from './gunzip';
import type { HttpClient } from './httpClient';
import type { KeyValueStore } from './keyValueStore';
import type { LibraryEditorModule } from './libraryEditorModule';
import type { Links } from './links';
import type { MediaRelay } from './mediaRelay';
import type { NetworkState } from './networkState';
import type { PanGestureViewProps } from './panGestureView';
import type { VLPlayerKitBridge } from './playerKit';
import type { PreparedAirPlayModule, PreparedPictureInPictureModule } from './preparedPlayback';
import type { ProviderSyncCrypto } from './providerSyncCrypto';
import type { RemotePans } from './remotePans';
import type { ScriptThreads } from './scriptThreads';
import type { PageUpdates, ScriptUpdates } from './scriptUpdates';
import type { SecureStore } from './secureStore';
import type { SqlEngine } from './sqlEngine';
import type { StrataTSPlayerProxyModule, StrataTSPlayerViewProps } from './strataTSPlayer';

/** The device as application code sees it. A module that this build lacks is `null`. */
export interface NativeModules {
  addressOpener: AddressOpener;
  airPlayRoutePicker: AirPlayRoutePicker | null;
  androidTvPreview: VLAndroidTvPreview | null;
  apkInstaller: VLApkInstaller | null;
  appLifecycle: AppLifecycle;
  appWindow: AppWindow;
  castSender: CastSender | null;
  clock: Clock;
  crypto: CryptoService;
  deviceFacts: DeviceFacts;
  fileStore: FileStore;
  googleDriveAuth: VLPGoogleDriveAuth | null;
  googleDrivePairingCrypto: VLPGoogleDrivePairingCrypto | null;
  gunzip: Gunzip;
  httpClient: HttpClient;
  keyValueStore: KeyValueStore;
  libraryEditorModule: LibraryEditorModule | null;
  links: Links;
  mediaRelay: MediaRelay;
  networkState: NetworkState;
  /** What `scriptUpdates` is made of. */
  pageUpdates: PageUpdates | null;
  panGestureView: ComponentType<PanGestureViewProps> | null;
  playerKit: VLPlayerKitBridge | null;
  preparedAirPlay: PreparedAirPlayModule | null;
  preparedPictureInPicture: PreparedPictureInPictureModule | null;
  providerSyncCrypto: ProviderSyncCrypto;
  remotePans: RemotePans | null;
  scriptThreads: ScriptThreads | null;
  scriptUpdates: ScriptUpdates | null;
  secureStore: SecureStore;
  sqlEngine: SqlEngine;
  strataTSPlayer: StrataTSPlayerProxyModule | null;
  strataTSPlayerView: ComponentType<StrataTSPlayerViewProps> | null;
}

const installed = new Map<keyof NativeModules, unknown>();

/**
 * Names the implementations. Call it before any application module loads: each module file reads its own
 * once, when it is first imported.
 */
export function installNativeModules(modules: Partial<NativeModules>): void {
  for (const [name, module] of Object.entries(modules)) installed.set(name as keyof NativeModules, module);
}

export function nativeModule<K extends keyof NativeModules>(
  name: K,
  fallback?: () => NativeModules[K],
): NativeModules[K] {
  if (!installed.has(name)) {
    if (!fallback) throw new Error(`The native module "${name}" was used before it was installed`);
    installed.set(name, fallback());
  }
  return installed.get(name) as NativeModules[K];
}
