/** MP4 is made of boxes in boxes, each with its length and its kind in front. */
export const kindOf = (bytes: Buffer, at = 0): string => bytes.toString('latin1', at + 4, at + 8);

export function readBoxes(bytes: Buffer): Buffer[] {
  const boxes: Buffer[] = [];
  for (let at = 0; at + 8 <= bytes.length; ) {
    const length = bytes.readUInt32BE(at);
    if (length < 8) break;
    boxes.push(bytes.subarray(at, at + length));
    at += length;
  }
  return boxes;
}

export function makeBox(kind: string, ...content: Uint8Array[]): Buffer {
  const box = Buffer.concat([Buffer.alloc(8), ...content]);
  box.writeUInt32BE(box.length);
  box.write(kind, 4, 'latin1');
  return box;
}
