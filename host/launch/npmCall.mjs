/**
 * How to run npm with these arguments. npm names itself to the scripts that it starts; on Windows it is a script
 * that only a shell can start.
 * @param {string[]} args
 * @returns {{ command: string, args: string[], shell: boolean }}
 */
export function npmCall(args) {
  const { npm_execpath: own } = process.env;
  if (own) return { command: process.execPath, args: [own, ...args], shell: false };
  return { command: 'npm', args, shell: process.platform === 'win32' };
}
