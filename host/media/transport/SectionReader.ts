/** Puts a table together from the packets that bring it. */
export class SectionReader {
  #open: Buffer | null = null;

  /** The table, once it is whole. */
  push(payload: Buffer, begins: boolean): Buffer | null {
    if (!begins && !this.#open) return null;
    const section = begins ? payload.subarray(1 + payload[0]!) : Buffer.concat([this.#open!, payload]);
    const end = section.length < 3 ? Infinity : 3 + (section.readUInt16BE(1) & 0xfff);
    this.#open = section.length < end ? section : null;
    return this.#open ? null : section.subarray(0, end);
  }
}
