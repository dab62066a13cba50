import { execFileSync } from 'node:child_process';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { delimiter, join } from 'node:path';
import { findConverter } from '../host/media/convert/findConverter.mjs';

const TURN_SECONDS = 0.1;

/** A strong and idle computer makes whole pictures in good time even with a tenth of it. */
const WEAK_SHARE = 0.03;

/**
 * The converter of a weak computer: the real one runs for no more than its share of the time.
 * @param easy what this computer does in time, by a word of the command
 */
export function createSlowConverter(share = WEAK_SHARE, easy = 'nothing') {
  const folder = mkdtempSync(join(tmpdir(), 'velmora-slow-'));
  // It becomes the converter itself, so that nothing stands between that and whoever ends it. What stops and wakes it
  // finds it gone then, and ends as well.
  const program = `#!/bin/sh
take_turns() {
  while kill -STOP $$ && sleep ${TURN_SECONDS * (1 - share)} && kill -CONT $$ && sleep ${TURN_SECONDS * share}
  do :; done
}
case "$*" in
  *${easy}*) ;;
  *) take_turns </dev/null >/dev/null 2>&1 3>&- & ;;
esac
exec '${findConverter()?.ffmpeg}' "$@"
`;
  writeFileSync(join(folder, 'ffmpeg'), program, { mode: 0o755 });
  return {
    /** What looks for its converter at its start takes this one. The provider's streams are made with the real one. */
    async foundBy<Started>(start: () => Promise<Started>): Promise<Started> {
      const { PATH = '' } = process.env;
      process.env.PATH = folder + delimiter + PATH;
      return start().finally(() => {
        process.env.PATH = PATH;
      });
    },
    isRunning: () => execFileSync('ps', ['-eo', 'args='], { encoding: 'utf8' }).includes(folder),
    remove: () => rmSync(folder, { recursive: true }),
  };
}
