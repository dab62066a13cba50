import { afterAll, expect, onTestFinished, test, vi } from 'vitest';
import { type ProviderServer, startProviderServer } from '../startProviderServer';
import { PORTAL_FACTS, PORTAL_KINDS, type PortalKind } from './portalKinds';

const size = { channels: 60, movies: 60, series: 8 };
const now = Date.parse('2026-12-25T12:10:00Z');
let later = 0;
const servers = new Map<PortalKind, ProviderServer>();
for (const portal of PORTAL_KINDS)
  servers.set(portal, await startProviderServer({ portal, size, now: () => now + later }));
afterAll(() => Promise.all([...servers.values()].map((server) => server.close())));

const BOX = 'stb_type=MAG254&device_id=A&device_id2=B&sn=C&ver=Player Engine version: 0x58c';

/** A set-top box; what it hears is text or the value of "js". */
class Box {
  token = '';

  constructor(
    readonly server: ProviderServer,
    readonly timeZone = 'America/Bogota',
    readonly macAddress = server.accounts.stalker.macAddress,
  ) {}

  // biome-ignore lint/suspicious/noExplicitAny: each test knows what is sent
  async ask(query: string): Promise<any> {
    const address = this.server.origin + PORTAL_FACTS[this.server.portal.kind].endpoints[0];
    const reply = await fetch(`${address}?${query}`, {
      headers: {
        Cookie: `mac=${this.macAddress}; timezone=${encodeURIComponent(this.timeZone)}`,
        ...(this.token && { Authorization: `Bearer ${this.token}` }),
      },
    });
    const text = await reply.text();
    return reply.status !== 200 ? reply.status : text.startsWith('{') ? JSON.parse(text).js : text;
  }

  async signIn(identity = BOX) {
    this.token = (await this.ask('type=stb&action=handshake')).token ?? '';
    return this.ask(`type=stb&action=get_profile&${identity}`);
  }

  linkTo = async (type: string, cmd: string, more = '') =>
    (await this.ask(`type=${type}&action=create_link&cmd=${encodeURIComponent(cmd)}${more}`)).cmd as string;
}

async function statusOf(address: string): Promise<number> {
  return (await fetch(/http:\S+/.exec(address)?.[0] ?? '', { method: 'HEAD' })).status;
}

const LIST = 'type=itv&action=get_ordered_list&genre=*&p=1';

test.each<[PortalKind, unknown[]]>([
  ['old panel', ['', '', '', 'object']],
  ['new panel', ['', { id: null, status: 1 }, '', 'object']],
  ['original portal', ['Authorization failed.', { id: '77', status: 0 }, false, 'object']],
])('the %s ends a session where another television signs in', async (kind, expected) => {
  const server = servers.get(kind)!;
  const [first, second] = [new Box(server), new Box(server)];
  expect(await first.signIn()).toMatchObject({ id: '77', status: 0 });
  expect(await first.ask(LIST)).toMatchObject({ cur_page: 0 });
  const before = server.portal.signIns;
  await second.signIn();
  expect(server.portal.signIns).toBe(before + 1);
  const lost = [await first.ask(LIST), await first.ask(`type=stb&action=get_profile&${BOX}`)];
  await first.signIn();
  expect([...lost, await first.ask('type=itv&action=get_it'), typeof (await first.ask(LIST))]).toEqual(
    expected.map((each) => (typeof each === 'object' ? expect.objectContaining(each as object) : each)),
  );
  expect(server.firewall.lockOuts).toBe(0);
});

test('a serial number of its own locks the whole home out of the new panel, streams included', async () => {
  const server = servers.get('new panel')!;
  const box = new Box(server);
  await box.signIn();
  const { cmd } = (await box.ask(LIST)).data[0];
  const address = await box.linkTo('itv', cmd);
  expect(await new Box(server).signIn(BOX.replace('sn=C', 'sn=D'))).toBe(404);
  expect([await box.ask(LIST), await statusOf(address), server.firewall.lockOuts]).toEqual([403, 403, 1]);
  server.portal.forgetDevice();
  expect(await box.signIn()).toMatchObject({ status: 0 });
});

test.each<[PortalKind, string, object]>([
  ['old panel', BOX.replace('MAG254', 'TV'), { id: null, status: 1 }],
  ['new panel', BOX.replace('MAG254', ''), { id: null, status: 1 }],
  ['original portal', BOX.replace('0x58c', '0x565'), { status: 1, msg: 'old firmware' }],
  ['original portal', BOX.replace('id=A', 'id=Z'), { status: 1, msg: 'device conflict' }],
])('the %s refuses the box %s', async (kind, identity, expected) => {
  expect(await new Box(servers.get(kind)!).signIn(identity)).toMatchObject(expected);
});

test.each<[PortalKind, unknown[]]>([
  ['old panel', [200, 200, 401, 200, 401, 401]],
  ['new panel', [200, 200, 200, 200, 200, 404]],
  ['original portal', [200, 200, 404, 200, 200, 200]],
])(
  'the links of the %s die',
  async (kind, expected) => {
    const server = servers.get(kind)!;
    const box = new Box(server);
    await box.signIn();
    const [channel] = (await box.ask(LIST)).data;
    const films = (await box.ask('type=vod&action=get_ordered_list&category=*&p=1')).data;
    const address = await box.linkTo('itv', channel.cmd);
    const statuses = [await statusOf(address)];
    later += 4_000;
    statuses.push(await statusOf(address));
    later += 7_000;
    statuses.push(await statusOf(address));
    const film = await box.linkTo('vod', films[0].cmd);
    statuses.push(await statusOf(film));
    await box.linkTo('vod', films[1].cmd);
    statuses.push(await statusOf(film));
    await new Box(server).signIn();
    statuses.push(await statusOf(film));
    expect(statuses).toEqual(expected);
  },
  60_000,
);

test('episodes are files of their season, and the original has its series among the films', async () => {
  for (const kind of ['old panel', 'new panel'] as const) {
    const server = servers.get(kind)!;
    const box = new Box(server);
    await box.signIn();
    const index = [0, 1, 2, 3, 4, 5].find((each) => server.catalogue.series(each).seasons.length > 1)!;
    const series = server.catalogue.series(index);
    const list = await box.ask(`type=series&action=get_ordered_list&movie_id=${series.id}&p=1`);
    const count = series.seasons.length;
    const ids =
      kind === 'new panel' ? [series.id, series.id] : [`${series.id}:${count}`, `${series.id}:${count - 1}`];
    expect(list.data.slice(0, 2).map(({ id }: { id: unknown }) => id)).toEqual(ids);
    expect(await box.linkTo('vod', list.data.at(-1).cmd, '&series=2')).toContain('http');
    expect(await box.ask(`type=series&action=create_link&cmd=${list.data[0].cmd}&series=2`)).toBe('');
  }
  const server = servers.get('original portal')!;
  const box = new Box(server);
  await box.signIn();
  expect(await box.ask('type=series&action=get_categories')).toBe(false);
  const list = (more: string) => box.ask(`type=vod&action=get_ordered_list&${more}`);
  const last = await list('category=*&p=5');
  const series = last.data.find(({ is_series }: { is_series: number }) => is_series);
  const [season] = (await list(`movie_id=${series.id}`)).data;
  const [, episode] = (await list(`movie_id=${series.id}&season_id=${season.id}`)).data;
  const [file] = (await list(`movie_id=${series.id}&season_id=${season.id}&episode_id=${episode.id}`)).data;
  expect([season.is_season, episode.is_episode, file.is_file]).toEqual([true, true, true]);
  expect(await box.linkTo('vod', file.cmd)).toContain(`/${server.catalogue.series(0).id * 1000 + 2}`);
});

test.each<[PortalKind, { channels: boolean; actors: boolean; adultTitles: boolean }]>([
  ['old panel', { channels: false, actors: false, adultTitles: false }],
  ['new panel', { channels: true, actors: false, adultTitles: true }],
  ['original portal', { channels: false, actors: true, adultTitles: true }],
])('the %s looks for titles by their names, and for little else', async (kind, finds) => {
  const server = servers.get(kind)!;
  const box = new Box(server);
  await box.signIn();
  const count = async (type: string, search: string) =>
    Number((await box.ask(`type=${type}&action=get_ordered_list&p=1&search=${search}`)).total_items);
  const films = Array.from({ length: size.movies }, (_, index) => server.catalogue.movie(index));
  const [film] = films;
  const adult = films.find(({ category }) => category.isAdult)!;
  expect(await count('vod', encodeURIComponent(film!.name.toUpperCase()))).toBe(1);
  expect(await count('vod', 'no such film')).toBe(0);
  expect(await count('vod', encodeURIComponent(adult.name))).toBe(finds.adultTitles ? 1 : 0);
  expect((await count('vod', 'Ellingham')) > 0).toBe(finds.actors);
  expect((await count('itv', 'no such channel')) === 0).toBe(finds.channels);
});

test.each<[PortalKind, string, number, unknown]>([
  ['old panel', 'Europe/Berlin', 6, 'later'],
  ['new panel', 'Europe/Berlin', 6, 'nothing'],
  ['new panel', 'Asia/Calcutta', 0, 'nothing'],
  ['original portal', 'Europe/Berlin', 0, 'running'],
])('the %s tells a television in %s times that are %i hours late', async (kind, timeZone, hours, whole) => {
  later = 0;
  const server = servers.get(kind)!;
  const box = new Box(server, timeZone);
  await box.signIn();
  const [running] = server.catalogue.programmes(1001, now, now + 1);
  const [first] = await box.ask('type=itv&action=get_short_epg&ch_id=1001&size=4');
  expect(Number(first.start_timestamp) * 1000 - running!.startMs).toBe(hours * 3_600_000);
  const { data } = await box.ask('type=itv&action=get_epg_info&period=6');
  const start = Array.isArray(data)
    ? NaN
    : Number(data['1001'][0].start_timestamp) * 1000 - hours * 3_600_000;
  expect(Number.isNaN(start) ? 'nothing' : start > now ? 'later' : 'running').toBe(whole);
});

test('of thirty requests at once a panel refuses most', async () => {
  const server = await startProviderServer({ portal: 'old panel', size, portalRequestsPerSecond: 20 });
  const box = new Box(server);
  // However long this computer takes to send them.
  vi.spyOn(performance, 'now').mockReturnValue(1000);
  onTestFinished(() => void vi.restoreAllMocks());
  const replies = await Promise.all(Array.from({ length: 30 }, () => box.ask('type=stb&action=handshake')));
  expect(replies.filter((reply) => reply === 503).length).toBeGreaterThan(10);
  await server.close();
});
