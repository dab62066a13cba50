/** Films have a handful in front of it. Damaged ones lead from one tiny box to the next. */
const MOST_BOXES = 1000;

/** Where the index of an MP4 file lies, without its head; null where its beginning has not been seen. */
export function findMovie(recall: (from: number, to: number) => Buffer): { from: number; to: number } | null {
  for (let at = 0, boxes = 0; boxes < MOST_BOXES; boxes++) {
    const box = readHead(recall(at, at + 16));
    if (!box) return null;
    if (box.name === 'moov') return { from: at + box.head, to: at + box.size };
    at += box.size;
  }
  return null;
}

function readHead(bytes: Buffer): { name: string; head: number; size: number } | null {
  if (bytes.length < 8) return null;
  const isLong = bytes.readUInt32BE(0) === 1 && bytes.length >= 16;
  const [head, size] = isLong ? [16, Number(bytes.readBigUInt64BE(8))] : [8, bytes.readUInt32BE(0)];
  return size < head ? null : { name: bytes.toString('latin1', 4, 8), head, size };
}
