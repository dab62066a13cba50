import { expect } from 'vitest';
import { pressRemoteKey } from '../../../src/ui/ui';

/** With the remote, whatever is over the picture. */
export async function focusSeekBar(): Promise<void> {
  const focusedName = () => document.activeElement?.ariaLabel;
  await expect
    .poll(() => {
      if (focusedName() !== 'Pause') pressRemoteKey('Enter');
      return focusedName();
    })
    .toBe('Pause');
  pressRemoteKey('ArrowDown');
  await expect.poll(() => document.activeElement?.getAttribute('data-testid')).toBe('player-seek-bar');
}
