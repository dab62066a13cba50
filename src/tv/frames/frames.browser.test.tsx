/*
 * Checks the TV frames and the pressable in a real browser set up as an Android TV. Each test
 * renders into a fresh root, moves focus or presses remote keys, and then reads the page or the
 * shared focus memory. The native modules must be installed before the app's modules load, which
 * fixes the order of the lines below.
 */
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { androidTv } from '../../../tests/androidTv';
import { installNativeModules } from '../../native/nativeModules';

installNativeModules({ deviceFacts: androidTv() });
/**
 * Dynamic imports, since static ones would be evaluated before the install call above, and modules
 * that read the device facts while loading would miss them.
 */
const { ThemeProvider } = await import('../../core/theme/ThemeProvider');
const { Pressable, pressRemoteKey, tagOf } = await import('../../ui/ui');
const { getTvFocusMemory } = await import('../focus/TvFocusMemory');
const { TVPressable } = await import('../tiles/TVPressable');
const { TvFocusBoundary } = await import('./TvFocusBoundary');
const { TvRemoteBackHandler } = await import('./TvRemoteBackHandler');
const { TvScreenShell } = await import('./TvScreenShell');

let root: ReturnType<typeof createRoot>;
/**
 * `flushSync` makes React finish the render before returning, so the elements can be looked up on
 * the next line.
 */
const show = (content: React.ReactNode) =>
  flushSync(() => root.render(<ThemeProvider>{content}</ThemeProvider>));
beforeEach(() => {
  root = createRoot(document.body.appendChild(document.createElement('div')));
});
// Takes the rendered elements out of the page, so that a lookup by test id can't find one from an
// earlier test.
afterEach(() => root.unmount());

const element = (name: string) => document.querySelector<HTMLElement>(`[data-testid="${name}"]`);
/** Events follow a focus request when the running code has ended. */
const focus = async (name: string) => {
  // A name that isn't on the page gives null and moves nothing; the expectations that follow are
  // what would show it.
  element(name)?.focus();
  await Promise.resolve();
};
const focused = () => (document.activeElement as HTMLElement).dataset.testid;

test('the screen remembers what had focus in it, and keeps its content clear of the edges', async () => {
  show(
    <>
      <TvScreenShell subtitle="All of them">
        <TvFocusBoundary trapFocusDown>
          <Pressable testID="inside" style={{ height: 40 }} />
        </TvFocusBoundary>
      </TvScreenShell>
      <Pressable testID="outside" style={{ height: 40 }} />
    </>,
  );
  await focus('inside');
  const tag = tagOf(element('inside'));
  expect(getTvFocusMemory().lastBrowseNativeFocusTarget).toBe(tag);
  // Down would lead to the element below the shell if the boundary didn't trap that direction.
  pressRemoteKey('ArrowDown');
  expect(focused(), 'the boundary holds').toBe('inside');
  await focus('outside');
  // Focus is now outside the shell, so the remembered tag must still be the one from inside.
  expect(getTvFocusMemory().lastBrowseNativeFocusTarget).toBe(tag);
  // The inner element has no offset of its own, so this distance comes from around it, here the
  // shell's edge padding.
  expect(element('inside')?.getBoundingClientRect().left).toBe(16);
});

test('back goes to the handler until it lets it pass', () => {
  const log: string[] = [];
  const handler = (name: string, consumes: boolean, enabled = true) => (
    <TvRemoteBackHandler
      key={name}
      enabled={enabled}
      onBack={() => {
        log.push(name);
        return consumes;
      }}
    />
  );
  // The handler rendered later is asked first. 'menu' returns false and passes the key on,
  // 'screen' returns true and ends the search, and 'closed' is disabled and so never logs,
  // although it comes last.
  show([handler('screen', true), handler('menu', false), handler('closed', true, false)]);
  pressRemoteKey('Escape');
  expect(log).toEqual(['menu', 'screen']);
});

test('focus is outlined where the caller does not draw it, and disabled elements are passed over', async () => {
  show(
    <>
      <TVPressable testID="plain" style={{ height: 40 }} />
      <TVPressable testID="disabled" disabled style={{ height: 40 }} />
      <TVPressable testID="own look" style={() => ({ height: 40 })} onFocus={() => {}} />
      <TVPressable testID="no look" enableTVFocusStyle={false} style={{ height: 40 }} />
    </>,
  );
  await focus('plain');
  // Reads the outline first and then moves on, so three presses give the first three stops.
  // 'disabled' is missing from the expected list because the key skips it; what the last press
  // does is not looked at.
  const outlines = ['ArrowDown', 'ArrowDown', 'ArrowDown'].map((key) => {
    const { outlineStyle, outlineWidth } = getComputedStyle(document.activeElement as Element);
    const seen = `${focused()}: ${outlineStyle === 'none' ? 'none' : outlineWidth}`;
    pressRemoteKey(key);
    return seen;
  });
  expect(outlines).toEqual(['plain: 3px', 'own look: none', 'no look: none']);
});
