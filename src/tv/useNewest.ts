import { type RefObject, useInsertionEffect, useRef } from 'react';

/** The value of the last drawing, for functions that keep their identity and are called by elements, not by effects. */
export function useNewest<T>(value: T): Readonly<RefObject<T>> {
  const newest = useRef(value);
  useInsertionEffect(() => {
    newest.current = value;
  });
  return newest;
}
