/** What goes before the reason of a failure: its code, the package, and the command that failed. */
const CIRCUMSTANCE = /^(code|errno|syscall|path|command)\b/;

/**
 * The line of npm's many that tells people what is wrong.
 * @param {string} output
 * @returns {string | undefined}
 */
export function reasonOfNpm(output) {
  const lines = Array.from(output.matchAll(/^npm error (.+)/gm), ([, line = '']) => line);
  /** @param {RegExp} pattern */
  const find = (pattern) => lines.map((line) => pattern.exec(line)?.[1]).find(Boolean);
  return (
    // Named in warnings alone where the disk fills up while packages are unpacked.
    /no space left on device/.exec(output)?.[0] ??
    find(/gyp ERR! stack Error: (?!`make` failed)(.+)/) ??
    find(/^make: (?!Entering|Leaving|\*)(.+)/) ??
    lines.find((line) => !CIRCUMSTANCE.test(line))
  );
}
