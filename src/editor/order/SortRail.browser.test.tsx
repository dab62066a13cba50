/*
 * Renders the rail beside a single focusable row, as on an Apple TV, and walks between them with
 * the arrow keys of the remote. What counts is the second entry: the rail was left from another
 * control, and the focus must still come back to its first button.
 */
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { expect, test } from 'vitest';
import { androidTv } from '../../../tests/androidTv';
import { installShellDevice } from '../../../tests/stage/installShellDevice';

// The device has to stand before the interface is loaded, as the rail reads the platform from
// imported constants. That is why the modules below are imported dynamically and not at the top.
installShellDevice(androidTv({ platformOS: 'tvos', isAndroidTV: false, isAppleTV: true }));
await import('../../core/i18n/translationService');
const { SettingsProvider } = await import('../../core/settings/SettingsProvider');
const { ThemeProvider } = await import('../../core/theme/ThemeProvider');
const { Pressable, pressRemoteKey } = await import('../../ui/ui');
const { SortRail } = await import('./SortRail');

const nothing = () => {};

test('on an Apple TV the way from the rows to the rail always leads to the beginning', async () => {
  const page = document.body.appendChild(document.createElement('div'));
  page.style.cssText = 'position: fixed; inset: 0; display: flex';
  flushSync(() =>
    createRoot(page).render(
      <ThemeProvider>
        <SettingsProvider>
          <Pressable accessibilityLabel="A row" hasTVPreferredFocus style={{ width: 400 }} />
          <SortRail
            actionTitle="One"
            fieldRef={null}
            hasFailed={false}
            isBelow={false}
            isHolding={false}
            isJumping={false}
            isOpening={false}
            isSaving={false}
            onActions={nothing}
            onBack={nothing}
            onBrowser={nothing}
            onJump={nothing}
            onRetry={nothing}
            total={9}
          />
        </SettingsProvider>
      </ThemeProvider>,
    ),
  );
  const focused = () => document.activeElement?.ariaLabel;
  // The row must have its first focus before a key is pressed, or the way would start somewhere
  // else.
  await expect.poll(focused).toBe('A row');
  const names = [];
  for (const key of ['Right', 'Down', 'Left', 'Right']) {
    pressRemoteKey(`Arrow${key}`);
    // Gives the focus a frame to settle before its name is read.
    await new Promise(requestAnimationFrame);
    names.push(focused());
  }
  // The rail is left from the position field, yet the last step to the right ends on the beginning
  // again and not on the field.
  expect(names).toEqual(['Beginning', 'Position', 'A row', 'Beginning']);
});
