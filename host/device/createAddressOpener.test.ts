import { expect, test } from 'vitest';
import { createAddressOpener } from './createAddressOpener';

test('web addresses go to the system, as one argument, and nothing else does', async () => {
  const started: unknown[] = [];
  const opener = createAddressOpener(async (command, args) => started.push([command, ...args]) - 1, 'linux');
  await opener.open('https://example.com/a b?c=$(reboot)&d');
  expect(started).toEqual([['xdg-open', 'https://example.com/a%20b?c=$(reboot)&d']]);
  await expect(opener.open('file:///etc/passwd')).rejects.toThrow(/http/);
  await expect(opener.open('https://example.com')).rejects.toThrow('Nothing opened the address');
});
