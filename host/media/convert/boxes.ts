/** MP4 is made of boxes in boxes, each with its length and its kind in front. */
export const kindOf = (bytes: Buffer, at = 0): string => bytes.toString('latin1', at + 4, at + 8);

export function readBoxes(bytes: Buffer): Buffer[] {
  const boxes: Buffer[] = [];
  for (let at = 0; at + 8 <= bytes.length; at += boxes.at(-1)!.length)
    boxes.push(bytes.subarray(at, at + Math.max(8, bytes.readUInt32BE(at))));
  return boxes;
}

export function makeBox(kind: string, ...content: Uint8Array[]): Buffer {
  const box = Buffer.concat([Buffer.alloc(8), ...content]);
  box.writeUInt32BE(box.length);
  box.write(kind, 4, 'latin1');
  return box;
}
