import { flushSync } from 'react-dom';

/**
 * For what is arranged by the size that `onLayout` tells: drawn a moment later, it would be seen in its new place as it
 * fitted the old one.
 */
export const drawBeforePaint = (change: () => void): void => flushSync(change);
