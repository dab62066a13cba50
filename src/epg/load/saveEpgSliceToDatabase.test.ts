import { expect, test } from 'vitest';
import type { EpgProgram } from '../../library/epgTypes';
import { clearEpgDatabase } from '../../library/guide/deleteEpg';
import { getEpgDatabase } from '../../library/guide/epgDatabase';
import { ChannelPrograms } from '../channels/ChannelPrograms';
import { saveEpgSliceToDatabase } from './saveEpgSliceToDatabase';

const HOUR = 3_600_000;
const NOON = Math.floor(Date.now() / HOUR) * HOUR;

const programme = (title: string, hours: number): EpgProgram => {
  const start = NOON + hours * HOUR;
  return { id: title, channelId: 'one', title, start, end: start + HOUR };
};

/** A load at noon, so many days later, brings the day that begins four hours before. */
async function save(day: number, titles: EpgProgram[], preserveExisting = false): Promise<string[]> {
  const noon = NOON + day * 24 * HOUR;
  await saveEpgSliceToDatabase(
    { one: titles },
    {
      ...{ providerId: 'portal', channelKeys: ['one'], preserveExisting, shouldContinue: () => true },
      ...{ windowStartMs: noon - 4 * HOUR, windowEndMs: noon + 25 * HOUR },
    },
  );
  const stored = 'SELECT title FROM epg_programs ORDER BY start';
  return (await (await getEpgDatabase()).all<{ title: string }>(stored)).map(({ title }) => title);
}

test('the guide of each day takes the place of the one before, but for the last days of documents', async () => {
  await save(0, [programme('morning', -2), programme('evening', 8)]);
  expect(await save(1, [programme('next', 26)])).toEqual(['next']);

  await clearEpgDatabase(await getEpgDatabase());
  await save(0, [programme('morning', -2), programme('evening', 8)]);
  expect(await save(1, [programme('next', 26)], true)).toEqual(['morning', 'evening', 'next']);
  expect(await save(3, [programme('last', 74)], true)).toEqual(['next', 'last']);
});

test('what a portal tells of single channels stays beside its new guide, also when both come at once', async () => {
  const db = await getEpgDatabase();
  await clearEpgDatabase(db);
  const channelPrograms = new ChannelPrograms();
  const told = (programs: EpgProgram[]) =>
    channelPrograms.add({
      ...{ profileId: 'portal', channelKeys: ['one'], programs, shouldContinue: () => true },
      ...{ startMs: NOON - HOUR, endMs: NOON + 72 * HOUR },
    });
  // A minute off, as after a change of the schedule.
  const former = programme('film', 1);
  await told([{ ...former, start: former.start - 60_000 }, programme('tomorrow', 20)]);
  let added: Promise<void> | undefined;
  await saveEpgSliceToDatabase(
    { one: [programme('film', 1), programme('news', 2)] },
    {
      ...{ providerId: 'portal', channelKeys: ['one'], keepsRest: true },
      ...{ windowStartMs: NOON - 4 * HOUR, windowEndMs: NOON + 25 * HOUR },
      shouldContinue() {
        added ??= told([programme('on now', 0)]);
        return true;
      },
    },
  );
  await added;
  const rows = await db.all<EpgProgram>('SELECT title, start, end FROM epg_programs ORDER BY start');
  const times = (programs: EpgProgram[]) => programs.map(({ title, start, end }) => [title, start, end]);
  const expected = [programme('on now', 0), programme('film', 1), programme('news', 2)];
  expect(times(rows)).toEqual(times([...expected, programme('tomorrow', 20)]));
});
