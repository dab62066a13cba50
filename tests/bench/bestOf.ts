interface Measurements {
  took(): Promise<number> | number;
  floor(): Promise<number> | number;
}

/** The best of several rounds, taken in turn: whatever else the machine does can only add to a time. */
export async function bestOf(rounds: number, { took, floor }: Measurements) {
  const best = { took: Number.POSITIVE_INFINITY, floor: Number.POSITIVE_INFINITY };
  for (let round = 0; round < rounds; round++) {
    best.floor = Math.min(best.floor, await floor());
    best.took = Math.min(best.took, await took());
  }
  return best;
}
