import { expect, test, vi } from 'vitest';
import { installNativeModules } from './nativeModules';

test('only web addresses leave the app', async () => {
  const open = vi.fn(async () => {});
  installNativeModules({ addressOpener: { open } });
  const { openUrl } = await import('./openUrl');
  for (const url of ['file:///etc/passwd', 'javascript:alert(1)', 'intent://x', ' http://x'])
    await expect(openUrl(url)).rejects.toThrow();
  expect(open).not.toHaveBeenCalled();
  await openUrl('HTTPS://example.com');
  expect(open).toHaveBeenCalledWith('HTTPS://example.com');
});
