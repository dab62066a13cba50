const LARGEST_SHRINK = 0.1;

/** Whether a list has hardly more than the news that its provider has moved, or is out of order. */
export const isRemnant = (staged: number, published: number): boolean => staged < published * LARGEST_SHRINK;
