import { createRoot } from 'react-dom/client';
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { androidTv } from '../../../tests/androidTv';
import { installShellDevice } from '../../../tests/stage/installShellDevice';

installShellDevice(androidTv({ isTV: false, isAndroidTV: false, raw: {} }));
const { translationService } = await import('../../core/i18n/translationService');
const { ThemeProvider } = await import('../../core/theme/ThemeProvider');
const { SettingsProvider } = await import('../../core/settings/SettingsProvider');
const { ManagedPlayerSessionContext } = await import('../session/ManagedPlayerSession');
const { REASONS } = await import('../../native/media/mediaFailures');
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

test.each(['en', 'de', 'fr', 'el'] as const)(
  'a phone that stands upright shows every sentence about a failure to its end: %s',
  async (language) => {
    await page.viewport(360, 780);
    await translationService.changeLanguage(language);
    const texts = new Set(Object.values(REASONS).map(({ text }) => text));
    const sentences = [...texts].map((text) => translationService.t(text, { detail: 'HTTP 403' }));
    const frame = document.body.appendChild(document.createElement('div'));
    frame.style.cssText = 'position: fixed; inset: 0; display: flex';
    const root = createRoot(frame);
    const cut: string[] = [];
    for (const sentence of sentences) {
      root.render(
        <ThemeProvider>
          <SettingsProvider>
            <PlayerFailureOverlay
              alternatives={[]}
              alternativesLabel=""
              backLabel="Back"
              message={sentence}
              onBack={() => {}}
              onRetry={() => {}}
              onSelectAlternative={() => {}}
              retryLabel="Try again"
              title="Playback failed"
            />
          </SettingsProvider>
        </ThemeProvider>,
      );
      const shown = page.getByText(sentence, { exact: true });
      await expect.element(shown).toBeVisible();
      const { scrollHeight, clientHeight } = shown.element();
      if (scrollHeight > clientHeight) cut.push(`${scrollHeight / 23} lines: ${sentence}`);
    }
    root.unmount();
    expect(cut).toEqual([]);
  },
);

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
