import { nativeModule } from './nativeModules';

/** Why there is no access token. Any other failure passes. */
export type GoogleDriveAuthErrorCode =
  /** Nobody is signed in, or not any more. */
  | 'E_GOOGLE_AUTH_REQUIRED'
  /** The person let the app in, but not at its own files. */
  | 'E_GOOGLE_SCOPE_DENIED'
  | 'E_GOOGLE_AUTH_CANCELLED'
  | 'E_GOOGLE_PLAY_SERVICES'
  /** Signing in does not work on this device. */
  | 'E_GOOGLE_AUTH_UNAVAILABLE';

/** The person's account at the cloud. A device that is not known there has no such module. */
export interface VLPGoogleDriveAuth {
  /** Gives an access token for the app's own files. Only an interactive call may ask the person anything. */
  authorize(interactive: boolean): Promise<string>;
  /** Forgets an access token that the cloud refuses: the next call gives a fresh one. */
  clearToken(token: string): Promise<void>;
  disconnect(): Promise<void>;
}

export const googleDriveAuth = nativeModule('googleDriveAuth', () => null);
