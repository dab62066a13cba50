import { spawnSync } from 'node:child_process';
import { mkdtempSync, rmSync, statfsSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

export interface SmallDisk {
  folder: string;
  freeMegabytes(): number;
  /** The least that is free from now on until it is asked for. */
  watch(): () => number;
  remove(): void;
}

/** A disk of its own, in memory. Only the administrator of a computer may have one: all others get `null`. */
export function mountSmallDisk(megabytes: number): SmallDisk | null {
  const folder = mkdtempSync(join(tmpdir(), 'velmora-disk-'));
  const options = ['-t', 'tmpfs', '-o', `size=${megabytes}m`, 'none', folder];
  if (spawnSync('mount', options).status !== 0) {
    rmSync(folder, { recursive: true });
    return null;
  }
  const freeMegabytes = () => {
    const { bavail, bsize } = statfsSync(folder);
    return (bavail * bsize) / 2 ** 20;
  };
  return {
    folder,
    freeMegabytes,
    watch() {
      let least = freeMegabytes();
      const timer = setInterval(() => {
        least = Math.min(least, freeMegabytes());
      }, 2);
      return () => {
        clearInterval(timer);
        return least;
      };
    },
    remove() {
      spawnSync('umount', ['--lazy', folder]);
      rmSync(folder, { recursive: true, force: true });
    },
  };
}
