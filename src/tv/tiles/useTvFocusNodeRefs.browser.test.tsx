/*
 * Renders a small list in a real browser and presses the remote's keys to see that focus links
 * reach the right elements, before and after the list changes.
 */
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { expect, test } from 'vitest';
import { androidTv } from '../../../tests/androidTv';
import { installNativeModules } from '../../native/nativeModules';

// Must run before the modules below are loaded, hence their dynamic imports.
installNativeModules({ deviceFacts: androidTv() });
const { Pressable, pressRemoteKey } = await import('../../ui/ui');
const { useTvFocusNodeRefs } = await import('./useTvFocusNodeRefs');

/** Down leads from each element to the one after the next. */
function Screen({ keys }: { keys: readonly string[] }) {
  const { nodeByKey, refCallbacks } = useTvFocusNodeRefs(keys);
  return keys.map((key, index) => (
    <Pressable
      key={key}
      ref={refCallbacks.get(key)}
      nextFocusDown={nodeByKey.get(keys[index + 2] ?? '')}
      style={{ height: 20 }}
      testID={key}
    />
  ));
}

test('elements are linked by key, and the links follow the list', () => {
  const root = createRoot(document.body.appendChild(document.createElement('div')));
  // `flushSync` has the elements on the page before the next key press.
  const show = (...keys: string[]) => flushSync(() => root.render(<Screen keys={keys} />));
  const down = (from: string) => {
    document.querySelector<HTMLElement>(`[data-testid=${from}]`)?.focus();
    pressRemoteKey('ArrowDown');
    return (document.activeElement as HTMLElement).dataset.testid;
  };
  // "constructor" is also a property that plain objects inherit, so a lookup by key must not
  // confuse the two.
  show('a', 'constructor', 'c', 'd');
  expect([down('a'), down('constructor')]).toEqual(['c', 'd']);
  show('a', 'c', 'd');
  // With "constructor" gone, "a" leads to "d". Nothing stands two places after "c", so it has no
  // link and focus moves on to "d".
  expect([down('a'), down('c')]).toEqual(['d', 'd']);
  root.unmount();
});
