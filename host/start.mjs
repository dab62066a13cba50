import { checkNode } from './launch/checkNode.mjs';

checkNode();
// Without `await`: a Node.js that does not know it out here would complain of that, not of its age.
import('./launch/launch.mjs').then(({ launch }) => launch(process.argv.slice(2)));
