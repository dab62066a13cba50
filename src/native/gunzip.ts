import { nativeModule } from './nativeModules';

/** Gives what was packed of what is written to it. */
export type Gunzip = () => ReadableWritablePair<Uint8Array, Uint8Array<ArrayBuffer>>;

/** Browsers refuse a file that was packed in several parts. */
export const gunzip = nativeModule('gunzip', () => () => new DecompressionStream('gzip'));
