import { spawn } from 'node:child_process';
import type { AddressOpener } from '../../src/native/addressOpener';
import { parseWebAddress } from '../http/requestStep';

/** What each system hands addresses to. */
const COMMANDS: Partial<Record<NodeJS.Platform, [command: string, ...args: string[]]>> = {
  darwin: ['open'],
  win32: ['rundll32', 'url.dll,FileProtocolHandler'],
};

/** `run` starts a program and gives its exit code. */
export function createAddressOpener(run = runProgram, platform = process.platform): AddressOpener {
  return {
    async open(address) {
      const { href } = parseWebAddress(address);
      const [command, ...args] = COMMANDS[platform] ?? ['xdg-open'];
      const code = await run(command, [...args, href]);
      if (code !== 0) throw new Error('Nothing opened the address');
    },
  };
}

function runProgram(command: string, args: string[]): Promise<number | null> {
  const program = spawn(command, args, { stdio: 'ignore', detached: true });
  // The browser that it may have become lives on after the app.
  program.unref();
  return new Promise((resolve, reject) => {
    program.on('error', reject);
    program.on('exit', resolve);
    // It has no browser window to wait for: one that is still there after a moment has taken the address.
    setTimeout(() => resolve(0), 3_000).unref();
  });
}
