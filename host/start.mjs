import { checkNode } from './launch/checkNode.mjs';

checkNode();
const { launch } = await import('./launch/launch.mjs');
await launch(process.argv.slice(2));
