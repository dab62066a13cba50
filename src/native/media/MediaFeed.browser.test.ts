import { expect, test, vi } from 'vitest';
import { MediaFeed } from './MediaFeed';

test('whoever zaps away before a feed opens leaves nothing of it', () => {
  const revoked = vi.spyOn(URL, 'revokeObjectURL');
  const element = document.createElement('video');
  const feed = new MediaFeed(element, {
    mimeType: 'video/mp4',
    duration: 60,
    async *read() {},
    onFailure: () => {},
  });
  const { src } = element;
  feed.end();
  expect(revoked).toHaveBeenCalledWith(src);
});
