import { eachInTurns } from '../timing/eachInTurns';
import { type Arrange, jsonPieces } from './jsonPieces';

/** The JSON of plain data that may have many megabytes: keys and drawing go on meanwhile. It must not change. */
export async function jsonInTurns(value: unknown, arrange?: Arrange): Promise<string> {
  let text = '';
  const add = (piece: string) => {
    text += piece;
  };
  await eachInTurns(jsonPieces(value, arrange), add, 1);
  return text;
}
