import type { RemoteInHand } from './RemoteInHand';

export interface Account {
  kind: string;
  fields: Record<string, string>;
  keyboard: 'real' | 'on screen';
}

export async function addProvider(remote: RemoteInHand, { kind, fields, keyboard }: Account): Promise<void> {
  await remote.select('Add New Provider');
  await remote.waitFor('Xtream Codes');
  await remote.moveTo('Right', kind);
  await remote.press('Enter');
  for (const [label, text] of Object.entries({ 'Provider Name': 'tv', ...fields })) {
    await remote.moveTo('Down', label);
    await remote.fill(text, keyboard);
  }
  await remote.moveTo('Right', 'Add Provider');
  await remote.press('Enter');
}

/** The library has titles for adults, so it asks before it shows itself. */
export async function setPin(remote: RemoteInHand): Promise<void> {
  await remote.waitFor('New PIN');
  await remote.moveTo('Down', '1');
  await remote.press(...Array(8).fill('Enter'));
  await remote.select('Save PIN code');
  await remote.select('OK');
}

export async function declineWeather(remote: RemoteInHand): Promise<void> {
  await remote.waitFor('Agree and choose location');
  await remote.moveTo('Down', 'Skip / Cancel');
  await remote.press('Enter');
}
