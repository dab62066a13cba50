/** Ends the program with one line on a Node.js that is too old. Imported first, so it uses nothing new itself. */
export function checkNode() {
  const [major = 0, minor = 0] = process.versions.node.split('.').map(Number);
  if (major > 20 || (major === 20 && minor >= 19)) return;
  console.error(`Velmora needs Node.js 20.19 or newer; this is ${process.versions.node}.`);
  process.exit(1);
}
