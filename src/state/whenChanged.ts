import type { PublishedValue } from '../core/publishedValue';
import type { Off } from '../native/off';

/** Follows one part of a published record. */
export function whenChanged<T, Part>(
  value: PublishedValue<T>,
  select: (value: T) => Part,
  run: () => void,
): Off {
  let last = select(value.get());
  return value.subscribe(() => {
    const next = select(value.get());
    if (next === last) return;
    last = next;
    run();
  });
}
