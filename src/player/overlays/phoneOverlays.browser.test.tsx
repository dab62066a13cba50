import { createRoot } from 'react-dom/client';
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { androidTv } from '../../../tests/androidTv';
import { installShellDevice } from '../../../tests/stage/installShellDevice';

installShellDevice(androidTv({ isTV: false, isAndroidTV: false, raw: {} }));
await import('../../core/i18n/translationService');
const { ThemeProvider } = await import('../../core/theme/ThemeProvider');
const { SettingsProvider } = await import('../../core/settings/SettingsProvider');
const { PlayerFailureOverlay } = await import('./PlayerFailureOverlay');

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
