import { nativeModule } from './nativeModules';

/** Shows an address in the browser that people use every day: the app's own window talks to its host alone. */
export interface AddressOpener {
  /** Rejects when nothing opens it. */
  open(url: string): Promise<void>;
}

const pageOpener: AddressOpener = {
  async open(url) {
    // With "noopener" the browser never says whether a window came, so the new one is cut off by hand.
    const opened = window.open(url);
    if (!opened) throw new Error('Nothing opened the address');
    opened.opener = null;
  },
};

export const addressOpener = nativeModule('addressOpener', () => pageOpener);
