import { eachInTurns } from '../timing/eachInTurns';
import { jsonPieces } from './jsonPieces';

/** The JSON of plain data that may have many megabytes: keys and drawing go on meanwhile. It must not change. */
export async function jsonInTurns(value: unknown): Promise<string> {
  let text = '';
  const add = (piece: string) => {
    text += piece;
  };
  await eachInTurns(jsonPieces(value), add, 1);
  return text;
}
