/** Where lists stood that are no longer there. */
const offsets = new Map<string, number>();

export function rememberListScrollOffset(key: string, offset: number): void {
  if (Number.isFinite(offset)) offsets.set(key, Math.max(0, offset));
}

export const getRememberedListScrollOffset = (key: string): number => offsets.get(key) ?? 0;
