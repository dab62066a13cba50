import { createElement } from 'react';
import { renderToString } from 'react-dom/server';
import { expect, test } from 'vitest';
import * as contexts from './iptvContexts';

function Screen({ useValue }: { useValue: () => unknown }) {
  return String(useValue());
}

test('a screen outside the provider is told which part of the state it misses', () => {
  const accessors = Object.entries(contexts).filter(([name]) => name.startsWith('use'));
  expect(accessors).toHaveLength(13);
  for (const [name, accessor] of accessors) {
    const screen = createElement(Screen, { useValue: accessor as () => unknown });
    expect(() => renderToString(screen)).toThrow(`${name} must be used within an IPTVProvider`);
  }
});
