import { nativeModule } from './nativeModules';

/** The touch surface on the remote of an Apple TV. Strokes over it come as remote events of the type "pan". */
export interface RemotePans {
  enable(): void;
  disable(): void;
}

export const remotePans = nativeModule('remotePans', () => null);
