import type { DriveFile, GoogleDriveFiles } from './GoogleDriveFiles';
import type { StoredText } from './StoredText';

const BACKUP_FILE = 'velmora-provider-sync-v4.json';
/** Plain, by an earlier version. */
const OLDER_FILE = 'velmora-provider-sync.json';

export interface CloudState {
  current?: DriveFile;
  legacy?: DriveFile;
  /** Made under the name of the current one by devices that did not see it, and written last before it. */
  doubles: DriveFile[];
}

export const fileVersion = (file?: DriveFile) => (file ? `${file.id}:${file.modifiedTime ?? ''}` : 'empty');

/** The same file of several answers once, as it was last, and the one that was written last first. */
function latestFirst(files: readonly DriveFile[]): DriveFile[] {
  const timeOf = ({ modifiedTime = '' }: DriveFile) => modifiedTime;
  const ordered = [...files].sort((one, other) => (timeOf(one) < timeOf(other) ? 1 : -1));
  return ordered.filter((file, index) => ordered.findIndex(({ id }) => id === file.id) === index);
}

/**
 * The one backup in a person's Drive. Whoever searches for it, finds nothing and makes it has two, with two keys: this
 * device takes the id of its own in advance, keeps it, and finds the file by it.
 */
export class BackupFiles {
  readonly #files: GoogleDriveFiles;
  readonly #ownId: StoredText;

  constructor(files: GoogleDriveFiles, ownId: StoredText) {
    this.#files = files;
    this.#ownId = ownId;
  }

  async find(): Promise<CloudState> {
    const [named, [legacy], all, ownId] = await Promise.all([
      this.#files.findFiles(BACKUP_FILE),
      this.#files.findFiles(OLDER_FILE),
      this.#files.listFolder(),
      this.#ownId.read(),
    ]);
    const found = [...named, ...all.filter(({ name }) => name === BACKUP_FILE)];
    if (ownId && !found.some(({ id }) => id === ownId)) {
      const own = await this.#files.getFile(ownId);
      if (own) found.push(own);
      // The family has another one, and nothing is left to be made.
      else if (found.length > 0) await this.#ownId.delete();
    }
    const [current, ...doubles] = latestFirst(found);
    return { current, legacy, doubles };
  }

  findLegacy = async (): Promise<DriveFile | undefined> => (await this.#files.findFiles(OLDER_FILE))[0];

  isOwn = async ({ id }: DriveFile): Promise<boolean> => id === (await this.#ownId.read());

  /** Makes the file, unless an earlier try has made it after all. */
  async create(content: string): Promise<void> {
    const earlier = await this.#ownId.read();
    if (earlier && (await this.#createAs(earlier, content))) return;
    const id = await this.#files.newId();
    await this.#ownId.write(id);
    await this.#createAs(id, content);
  }

  /** False when the id is of no use any more. */
  async #createAs(id: string, content: string): Promise<boolean> {
    return (
      (await this.#files.createFile(BACKUP_FILE, content, id)) ||
      (await this.#files.getFile(id)) !== undefined
    );
  }

  async deleteAll(): Promise<void> {
    const { current, legacy, doubles } = await this.find();
    for (const file of [...doubles, current, legacy]) {
      if (file) await this.#files.deleteFile(file);
    }
    await this.#ownId.delete();
  }
}
