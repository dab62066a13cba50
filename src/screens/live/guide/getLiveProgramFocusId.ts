import type { EpgProgram } from '../../../library/epgTypes';

/** Names a programme of a channel in the focus memory. Its own id is another one after each load of some guides. */
export function getLiveProgramFocusId({ start, end, title }: EpgProgram): string {
  return `${new Date(start).getTime()}:${new Date(end).getTime()}:${title ?? ''}`;
}
