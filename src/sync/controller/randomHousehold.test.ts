import { expect, test, vi } from 'vitest';
import { openHousehold } from '../../../tests/cloud/openHousehold';
import { pair, type SyncedDevice } from '../../../tests/cloud/SyncedDevice';
import { chance, pick } from '../../../tests/provider/random';
import { PROVIDER_SYNC_REMOVED_AT_STORAGE_KEY as REMOVED_AT } from '../../core/storage/storageKeys';

/** Its name is that of a hook, which it is not. */
const TAKE_THE_CLOUDS = 'useProviderSyncCloud';

const { cloud, startMembers } = await openHousehold();

/** What a device must have, told without keys, digests and journals. */
interface Member {
  device: SyncedDevice;
  has: string[];
  /** When it was last in step with the cloud. */
  agreed: Backup;
  /** Another one has a new key. */
  isOut: boolean;
  /** It syncs only when it is told to. */
  isOff: boolean;
}

interface Backup {
  revision: number;
  has: string[];
  isDeleted?: boolean;
}

const isSame = (one: string[], other: string[]) => one.join() === other.join();
const agreedWith = ({ agreed }: Member, { revision }: Backup) => agreed.revision === revision;

function agree(member: Member, backup: Backup): Backup {
  member.has = backup.has;
  member.agreed = backup;
  return backup;
}

const upload = (member: Member, { revision }: Backup) =>
  agree(member, { revision: revision + 1, has: member.has });

function statusOf({ isOut, has, agreed }: Member, backup: Backup): string {
  if (backup.isDeleted) return 'deleted';
  if (isOut) return 'needsPairing';
  return agreed.revision === backup.revision || isSame(has, backup.has) ? 'ready' : 'remoteChanged';
}

/** What the cloud has, unless this one has removed it, and then what is new here. */
function join({ has, agreed }: Member, backup: Backup): string[] {
  const wasThere = (name: string) => agreed.has.includes(name);
  return [
    ...backup.has.filter((name) => has.includes(name) || !wasThere(name)),
    ...has.filter((name) => !backup.has.includes(name) && !wasThere(name)),
  ];
}

function sync(member: Member, backup: Backup): Backup {
  const status = statusOf(member, backup);
  if (status === 'deleted') member.isOff = true;
  if (member.isOff || status === 'needsPairing') return backup;
  if (!agreedWith(member, backup)) member.has = join(member, backup);
  return isSame(member.has, backup.has) ? agree(member, backup) : upload(member, backup);
}

/** On the next day: nobody types a deleted provider anew any more. */
async function startLater({ device }: Member): Promise<void> {
  device.kill();
  await device.keyValues.removeItem(REMOVED_AT);
  await device.start();
}

type Action = (member: Member, backup: Backup, number: number, other: Member) => Promise<Backup | undefined>;

const FAILURES = [{ status: 503 }, { hangUp: true }, { breakAfter: 20 }];

const ACTIONS: Record<string, Action> = {
  async adds(member, backup, number) {
    await member.device.addProvider(`P${number}`);
    member.has = [...member.has, `P${number}`];
    return backup;
  },
  async removes(member, backup, number) {
    const gone = member.has[number % (member.has.length || 1)];
    if (!gone) return undefined;
    await member.device.state.profiles.removeProfile(gone.toLowerCase());
    member.has = member.has.filter((name) => name !== gone);
    return backup;
  },
  async syncs(member, backup) {
    await member.device.sync.syncProviderClouds();
    return sync(member, backup);
  },
  async 'syncs over a bad network'(member, backup, number) {
    const match = number % 2 === 0 ? '/upload' : '/drive';
    cloud.misbehave({ match, times: 1, ...FAILURES[number % 3] });
    await member.device.sync.syncProviderClouds();
    cloud.behave();
    await member.device.sync.checkProviderSyncCloud();
    await member.device.sync.syncProviderClouds();
    return sync(member, backup);
  },
  async starts(member, backup) {
    await startLater(member);
    return sync(member, backup);
  },
  async 'dies while it syncs, and starts'(member, backup, number) {
    member.device.dieAfter(number % 12);
    await Promise.race([member.device.sync.syncProviderClouds(), member.device.death]);
    await startLater(member);
    return sync(member, backup);
  },
  async 'takes over what is new in the cloud'(member, backup) {
    if (statusOf(member, backup) !== 'remoteChanged') return undefined;
    await member.device.sync[TAKE_THE_CLOUDS]();
    Object.assign(member, { has: join(member, backup), agreed: backup });
    return backup;
  },
  async 'renews the key'(member, backup, number, other) {
    const isInStep = statusOf(member, backup) === 'ready' && agreedWith(member, backup);
    if (!isInStep || number % 3 > 0) return undefined;
    await member.device.sync.rotateProviderSyncKey();
    other.isOut = true;
    member.agreed = { ...backup, revision: backup.revision + 1 };
    return member.agreed;
  },
  async 'pairs again'(member, backup, _, other) {
    await other.device.sync.checkProviderSyncCloud();
    if (statusOf(member, backup) !== 'needsPairing' || other.device.status.kind !== 'ready') return undefined;
    await pair(member.device, other.device);
    Object.assign(member, { isOut: false, isOff: false });
    return agree(member, backup);
  },
  async 'turns automatic sync off'(member, backup) {
    await member.device.sync.disableProviderSync();
    member.isOff = true;
    return backup;
  },
  async 'turns automatic sync on'(member, backup) {
    const status = statusOf(member, backup);
    if (status !== 'ready' && status !== 'remoteChanged') return undefined;
    await member.device.sync.enableProviderSync();
    member.isOff = false;
    return sync(member, backup);
  },
  async 'deletes the backup'(member, backup, number) {
    if (backup.isDeleted || member.isOut || number % 3 > 0) return undefined;
    await member.device.sync.deleteProviderSyncCloudBackup();
    member.isOff = true;
    return { ...backup, revision: backup.revision + 1, isDeleted: true };
  },
  async 'begins a new backup'(member, backup, _, other) {
    // Who had been shut out cannot tell that it was a member who has deleted the old one.
    if (!backup.isDeleted || member.isOut) return undefined;
    await member.device.sync.createNewProviderSyncBackup();
    member.isOff = false;
    other.isOut = true;
    return agree(member, { revision: 1, has: member.has });
  },
};

test.each([1, 2, 3, 4])('two devices never lose what one of them has changed (story %i)', async (seed) => {
  let backup: Backup = { revision: 1, has: ['Home'] };
  const members = (await startMembers()).map(
    (device): Member => ({ device, has: backup.has, agreed: backup, isOut: false, isOff: false }),
  );
  const story: string[] = [];
  for (let step = 1; step <= 40; step += 1) {
    const index = chance(seed, step, 0) < 0.5 ? 0 : 1;
    const [member, other] = [members[index]!, members[1 - index]!];
    const name = pick(Object.keys(ACTIONS), seed, step, 1);
    await member.device.sync.checkProviderSyncCloud();
    const next = await ACTIONS[name]!(member, backup, Math.floor(chance(seed, step, 2) * 1000), other);
    if (!next) continue;
    backup = next;
    story.push(`${index === 0 ? 'Anna' : 'Ben'} ${name}`);
    await vi.waitFor(async () => {
      await member.device.sync.checkProviderSyncCloud();
      expect(
        { has: member.device.providerNames, status: member.device.status.kind },
        story.slice(-10).join(', '),
      ).toEqual({ has: member.has, status: statusOf(member, backup) });
    });
    // Whoever looks and finds the same has agreed.
    if (statusOf(member, backup) === 'ready' && isSame(member.has, backup.has)) agree(member, backup);
  }
});
