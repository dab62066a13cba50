import { createRoot } from 'react-dom/client';
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { androidTv } from '../../../tests/androidTv';
import { installShellDevice } from '../../../tests/stage/installShellDevice';

installShellDevice(androidTv({ isTV: false, isAndroidTV: false, raw: {} }));
await import('../../core/i18n/translationService');
const { ThemeProvider } = await import('../../core/theme/ThemeProvider');
const { SettingsProvider } = await import('../../core/settings/SettingsProvider');
const { ManagedPlayerSessionContext } = await import('../session/ManagedPlayerSession');
const { PlayerFailureOverlay } = await import('./PlayerFailureOverlay');
const { PlayerMiniControls } = await import('./PlayerMiniControls');

test('a phone on its side reaches the way out of a failure below three other versions', async () => {
  await page.viewport(844, 390);
  const log: string[] = [];
  const frame = document.body.appendChild(document.createElement('div'));
  frame.style.cssText = 'position: fixed; inset: 0; display: flex';
  createRoot(frame).render(
    <ThemeProvider>
      <SettingsProvider>
        <PlayerFailureOverlay
          alternatives={['One', 'Two', 'Three'].map((label) => ({ id: label, label }))}
          alternativesLabel="Others"
          backLabel="Back"
          message="The server does not answer."
          onBack={() => log.push('back')}
          onRetry={() => log.push('again')}
          onSelectAlternative={(id) => log.push(id)}
          retryLabel="Try again"
          title="Playback failed"
        />
      </SettingsProvider>
    </ThemeProvider>,
  );
  for (const name of ['One', 'Back']) await page.getByRole('button', { name }).click();
  expect(log).toEqual(['One', 'back']);
});

test('on a phone the buttons of the small player are seen, and a tap on its picture brings it back', async () => {
  const log: string[] = [];
  const frame = document.body.appendChild(document.createElement('div'));
  frame.style.cssText = 'position: fixed; right: 24px; bottom: 24px; width: 320px; height: 180px';
  const session = { miniPlayerControlsFocused: false, setMiniPlayerControlsFocused() {} };
  createRoot(frame).render(
    <ThemeProvider>
      <SettingsProvider>
        <ManagedPlayerSessionContext value={session as never}>
          <PlayerMiniControls
            onClose={() => log.push('close')}
            onRestore={() => log.push('restore')}
            onTogglePause={() => log.push('pause')}
            paused={false}
            title="A film"
          />
        </ManagedPlayerSessionContext>
      </SettingsProvider>
    </ThemeProvider>,
  );
  for (const name of ['Pause', 'Restore player', 'Close mini-player']) {
    const button = page.getByRole('button', { name });
    await expect.element(button).toBeVisible();
    expect(getComputedStyle(button.element()).opacity).toBe('1');
    await button.click();
  }
  const { left, top } = frame.getBoundingClientRect();
  (document.elementFromPoint(left + 100, top + 60) as HTMLElement).click();
  expect(log).toEqual(['pause', 'restore', 'close', 'restore']);
});
