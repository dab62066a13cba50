import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { expect, test } from 'vitest';
import { androidTv } from '../../../tests/androidTv';
import { installShellDevice } from '../../../tests/stage/installShellDevice';
import { settingsPalette } from '../../core/settings/settingsPalette';
import { colors } from '../../core/theme/colors';

installShellDevice(androidTv());
const { LiveChannelRow, LiveRowHostContext } = await import('./LiveChannelRow');
const { ShellStage } = await import('../../../tests/stage/ShellStage');

const ROW = {
  hasCatchup: false,
  isAdult: false,
  isFavorite: false,
  programTitle: 'Quiz',
  programStart: 1,
  programEnd: 2,
  metrics: {
    channelRowHeight: 78,
    channelPaddingVertical: 3,
    logoWidth: 36,
    logoHeight: 24,
  },
};

const accentGround = colors.accentSoft.replaceAll(',', ', ').replace('0.20', '0.2');
const toHex = (color: string) =>
  `#${(color.match(/\d+/g) ?? []).map((part) => Number(part).toString(16).padStart(2, '0')).join('')}`.toUpperCase();

test('the channel that has the focus stands out, and so does the one that plays', async () => {
  const page = document.body.appendChild(document.createElement('div'));
  const root = createRoot(page);
  flushSync(() =>
    root.render(
      <ShellStage profiles={[]}>
        <LiveRowHostContext value={{ getRefCallback: () => () => {} } as never}>
          {['Focused', 'Playing', 'Other'].map((name, index) => (
            <LiveChannelRow
              {...ROW}
              key={name}
              id={name}
              isPlaying={name === 'Playing'}
              name={name}
              number={index + 1}
            />
          ))}
        </LiveRowHostContext>
      </ShellStage>,
    ),
  );
  const rowOf = (name: string) => page.querySelector<HTMLElement>(`[aria-label=${name}]`);
  await expect.poll(() => rowOf('Focused')).not.toBeNull();
  const lookOf = (name: string) => {
    const row = rowOf(name) as HTMLElement;
    const texts = [...row.querySelectorAll<HTMLElement>('*')];
    const colorOf = (text: string) =>
      toHex(getComputedStyle(texts.findLast(({ textContent }) => textContent === text) as Element).color);
    const number = row.textContent?.charAt(0) as string;
    const isLit = getComputedStyle(row).backgroundColor === accentGround;
    return { number: colorOf(number), name: colorOf(name), title: colorOf('Quiz'), isLit };
  };
  const { primary, text, textSecondary, textMuted } = settingsPalette;
  const plain = { number: textMuted, name: textSecondary, title: textMuted, isLit: false };
  rowOf('Focused')?.focus();
  await expect
    .poll(() => lookOf('Focused'))
    .toEqual({ number: primary, name: text, title: text, isLit: true });
  expect(lookOf('Playing')).toEqual({ ...plain, title: text, isLit: true });
  expect(lookOf('Other')).toEqual(plain);
  rowOf('Other')?.focus();
  await expect.poll(() => lookOf('Focused')).toEqual(plain);
  root.unmount();
  page.remove();
});
