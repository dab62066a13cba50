import { addressOpener } from './addressOpener';

/** Opens an address outside the app. Only web addresses: others could start programs. */
export async function openUrl(url: string): Promise<void> {
  if (!/^https?:\/\//i.test(url)) throw new Error('Only web addresses can be opened');
  await addressOpener.open(url);
}
