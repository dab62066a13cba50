// npm run bench             measures everything
// npm run bench -- host     measures the subjects that are named
import type { Bench, Figure } from './Bench';

const subjects = new Map(
  Object.entries(import.meta.glob<{ default: Bench }>('./*.bench.ts')).map(([file, load]) => [
    file.slice('./'.length, -'.bench.ts'.length),
    load,
  ]),
);

const asked = process.argv.slice(2);
const unknown = asked.filter((name) => !subjects.has(name));
if (unknown.length > 0) {
  console.error(`There is no bench "${unknown.join('", "')}"; there is ${[...subjects.keys()].join(', ')}.`);
  process.exit(1);
}

for (const [name, load] of subjects) {
  if (asked.length > 0 && !asked.includes(name)) continue;
  const { default: measure } = await load();
  console.log(`\n${name}`);
  console.table(Object.fromEntries((await measure()).map(row)));
}
// Nothing may be left that keeps the process alive; a bench that forgets something should not hang the run.
process.exit();

function row({ what, took, unit = 'ms', floor, limit }: Figure): [string, Record<string, string>] {
  const amount = (value: number) => `${value.toPrecision(3)} ${unit}`;
  if (floor === undefined) return [what, { took: amount(took) }];
  const ratio = took / floor;
  const verdict = limit === undefined ? '' : ratio <= limit ? `within ${limit}` : `OVER ${limit}`;
  return [what, { took: amount(took), floor: amount(floor), ratio: ratio.toFixed(2), limit: verdict }];
}
