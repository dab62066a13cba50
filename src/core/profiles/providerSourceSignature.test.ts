/*
 * Pins the exact signature text of a profile's source, which edits change it, and when a profile
 * may be loaded again after an edit. The tests lay their edits over copies of two sample profiles,
 * so the samples stay as they are.
 */
import { expect, test } from 'vitest';
import type { ProviderProfile } from '../providerProfile';
import {
  getCurrentProviderProfileForReload,
  getProviderProfileSourceChangedIds,
  getProviderProfileSourceSignature,
  hasProviderProfileSourceChanged,
  shouldReloadProviderProfileAfterEdit,
} from './providerSourceSignature';

const xtream: ProviderProfile = {
  id: 'x',
  name: 'Xtream',
  type: 'xtream',
  url: ' http://tv.example ',
  username: 'alice',
  password: 's3cret',
  additionalEpgUrls: ['http://guide.example/a.xml'],
};
const stalker: ProviderProfile = {
  id: 's',
  name: 'Portal',
  type: 'stalker',
  url: 'http://portal.example/c/',
  macAddress: '00-1a-79-ab-12-cd',
};

test('the signature is a fixed text: its fingerprint is stored', () => {
  // JSON.stringify writes keys in the order they were added, so merely reordering the fields would
  // change this text and any fingerprint of it.
  expect(getProviderProfileSourceSignature(xtream)).toBe(
    '{"type":"xtream","url":"http://tv.example","username":"alice","password":"s3cret","epgUrl":"","additionalEpgUrls":["http://guide.example/a.xml"]}',
  );
  // The portal address loses its page "/c/", the endpoint its query, and the device address gets
  // colons and capitals.
  expect(
    getProviderProfileSourceSignature({ ...stalker, portalEndpoint: 'http://portal.example/api.php?x' }),
  ).toBe(
    '{"type":"stalker","url":"http://portal.example","portalEndpoint":"http://portal.example/api.php","mac":"00:1A:79:AB:12:CD","epgUrl":"","additionalEpgUrls":[]}',
  );
  // The empty url gives way to serverUrl. The user name and password are still in the copy but
  // left out of the text, as only 'xtream' includes them.
  expect(
    getProviderProfileSourceSignature({ ...xtream, type: 'm3u', url: '', serverUrl: 'http://a/b.m3u' }),
  ).toBe(
    '{"type":"m3u","url":"http://a/b.m3u","epgUrl":"","additionalEpgUrls":["http://guide.example/a.xml"]}',
  );
});

// An Xtream address is only trimmed, so a closing slash counts as a change, while another page of
// a portal does not. The last row is false despite its new address because the ids differ.
test.each<[string, ProviderProfile, Partial<ProviderProfile>, boolean]>([
  ['another name', xtream, { name: 'Home', icon: 'tv', updatedAt: 'now' }, false],
  ['another server address', xtream, { url: 'http://tv.example/' }, true],
  [
    'a guide in other letters',
    xtream,
    { additionalEpgUrls: ['http://guide.example/a.xml', 'HTTP://GUIDE.example/a.xml'] },
    false,
  ],
  ['another page of the portal', stalker, { url: 'http://portal.example/portal.php' }, false],
  ['the device in other letters', stalker, { macAddress: '00:1A:79:AB:12:CD' }, false],
  ['a broken device address', stalker, { macAddress: ' 00:1a ' }, true],
  ['another profile', xtream, { id: 'y', url: 'http://other.example' }, false],
])('%s', (_, before, edit, changed) => {
  expect(hasProviderProfileSourceChanged(before, { ...before, ...edit })).toBe(changed);
});

test('a profile is loaded again only while it is the current one and its source stays', () => {
  const edited = { ...xtream, password: 'new' };
  const signature = getProviderProfileSourceSignature(edited);
  // The unchanged portal drops out, and the id 'new' has no counterpart in the first list.
  expect(
    getProviderProfileSourceChangedIds([xtream, stalker], [stalker, edited, { ...edited, id: 'new' }]),
  ).toEqual(['x']);
  expect(shouldReloadProviderProfileAfterEdit(xtream, edited, xtream)).toBe(true);
  expect(shouldReloadProviderProfileAfterEdit(xtream, edited, stalker)).toBe(false);

  expect(getCurrentProviderProfileForReload([edited], edited, xtream, signature)).toBe(edited);
  // From here each case breaks one condition: the list still holds the old source, the current
  // profile does, or the profile has left the list.
  expect(getCurrentProviderProfileForReload([xtream], edited, xtream, signature)).toBeNull();
  expect(getCurrentProviderProfileForReload([edited], xtream, xtream, signature)).toBeNull();
  expect(getCurrentProviderProfileForReload([], edited, xtream, signature)).toBeNull();
});
