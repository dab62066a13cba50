import type { Packet } from './readPacket';
import { findProgramme } from './readProgrammeTable';
import { SectionReader } from './SectionReader';

/** Finds the table that tells what the first programme of a transport stream consists of. */
export class ProgrammeReader {
  readonly #programmes = new SectionReader();
  readonly #streams = new SectionReader();
  #tablePid: number | null = null;

  /** Whether the packet belongs to one of the tables that lead there. */
  isTable(pid: number): boolean {
    return pid === 0 || pid === this.#tablePid;
  }

  /** The table, each time that a packet completes it. */
  push({ pid, payload, begins }: Packet): Buffer | null {
    if (pid === this.#tablePid) return this.#streams.push(payload, begins);
    const programmes = pid === 0 ? this.#programmes.push(payload, begins) : null;
    if (programmes) this.#tablePid = findProgramme(programmes) ?? this.#tablePid;
    return null;
  }
}
