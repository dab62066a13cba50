import { ClosedConnections } from './ClosedConnections';
import { LastFile } from './file/LastFile';
import { Notices } from './Notices';
import { Rivals } from './Rivals';

/** What one source leaves behind for the next: people and players often come back to the same. */
export class ProviderMemory {
  readonly closed = new ClosedConnections();
  readonly rivals = new Rivals();
  readonly notices = new Notices();
  readonly lastFile = new LastFile();
}
