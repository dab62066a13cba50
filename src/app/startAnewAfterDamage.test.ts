import { afterEach, expect, test, vi } from 'vitest';

afterEach(() => vi.unstubAllGlobals());

test('the page that comes after the damage tells of it, once, and not the one that is leaving', async () => {
  const store = new Map<string, string>();
  const reload = vi.fn();
  vi.stubGlobal('location', { reload });
  vi.stubGlobal('sessionStorage', {
    getItem: (key: string) => store.get(key) ?? null,
    setItem: (key: string, value: string) => store.set(key, value),
    removeItem: (key: string) => store.delete(key),
  });
  const loadPage = () => {
    vi.resetModules();
    return import('./startAnewAfterDamage');
  };

  const first = await loadPage();
  first.startAnewAfterDamage();
  expect(reload).toHaveBeenCalledOnce();
  expect(first.takeDamageToTell()).toBe(false);

  const second = await loadPage();
  second.startAnewAfterDamage();
  expect(reload, 'loading once more does not help').toHaveBeenCalledOnce();
  expect(second.takeDamageToTell()).toBe(true);
  expect(second.takeDamageToTell()).toBe(false);

  const third = await loadPage();
  expect(third.takeDamageToTell()).toBe(false);
  third.startAnewAfterDamage();
  expect(reload, 'new damage').toHaveBeenCalledTimes(2);
});
