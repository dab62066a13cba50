import { checkNode } from '../host/launch/checkNode.mjs';

checkNode();
const { runChecks } = await import('./runChecks.mjs');
process.exit(await runChecks());
