import { test } from 'vitest';
import { furnishHomes } from './furnishHomes';

const homes = furnishHomes({ size: { channels: 41_000 } }, (provider) => {
  // Writing down the guide of so many channels would hold up the host, which runs in the same process here.
  provider.misbehave({ match: '/xmltv.php', status: 404 });
});

test.for([
  { view: 'list', label: (name: string | undefined) => `${name}` },
  { view: 'guide', label: (name: string | undefined) => `Channel: ${name}` },
])(
  'a held page key leads to the end of 5,000 channels, and back from there: $view',
  async ({ view, label }, context) => {
    const { catalogue } = homes.provider;
    const names = Array.from({ length: catalogue.size.channels }, (_, index) => catalogue.channel(index))
      .filter(({ category }) => category.name === 'UK | General')
      .map(({ name }) => name);
    context.expect(names.length).toBeGreaterThan(5000);
    const { remote } = await homes.open(context);
    await remote.moveTo('Down', 'Live-TV');
    await remote.press('Enter');
    await remote.waitFor(`${names[0]}`);
    if (view === 'guide') {
      await remote.press('ArrowUp');
      await remote.moveTo('Right', 'EPG grid view');
      await remote.press('Enter');
      await remote.waitFor('EPG grid view');
      await remote.moveTo('Down', label(names[0]));
    }
    await remote.hold('PageDown', label(names.at(-1)));
    await remote.press('ArrowDown', 'ArrowUp');
    await remote.waitFor(label(names.at(-2)));
    await remote.press('PageUp');
    await remote.waitFor(label(names.at(-8)));
  },
);
