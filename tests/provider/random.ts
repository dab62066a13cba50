/** The same number between 0 and 1 for the same place, in any order of asking. */
export function chance(seed: number, ...place: number[]): number {
  let hash = seed >>> 0;
  for (const part of place) {
    hash = Math.imul(hash ^ (part + 0x9e3779b9), 0x85ebca6b);
    hash = Math.imul(hash ^ (hash >>> 13), 0xc2b2ae35);
    hash ^= hash >>> 16;
  }
  return (hash >>> 0) / 4_294_967_296;
}

export function pick<T>(list: readonly T[], seed: number, ...place: number[]): T {
  return list[Math.floor(chance(seed, ...place) * list.length)] as T;
}
