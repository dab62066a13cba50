/** One line of the table. */
export interface Figure {
  what: string;
  took: number;
  /** Milliseconds when nothing is said. */
  unit?: 'ms' | 'MB';
  /** What the same work takes at least on this machine, measured in the same run. */
  floor?: number;
  /** The most that `took / floor` may be. */
  limit?: number;
}

/** Each subject has a file "NAME.bench.ts" whose default export measures it. */
export type Bench = () => Promise<Figure[]>;
