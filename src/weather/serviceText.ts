/** A text of a service's reply; empty when the value is none. */
export const serviceText = (value: unknown): string =>
  typeof value === 'string' ? value.trim().slice(0, 160) : '';

/** A member at a path of names; a missing level counts as empty. */
export const memberAt = (value: unknown, ...path: string[]): unknown =>
  path.reduce<unknown>(
    (level, name) =>
      typeof level === 'object' && level !== null ? (level as Record<string, unknown>)[name] : undefined,
    value,
  );
