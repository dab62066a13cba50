import { focusEngine } from './remote';

/** What had focus has gone, and nothing has taken it since. */
export const isFocusNowhere = (): boolean => focusEngine.holder === null;
