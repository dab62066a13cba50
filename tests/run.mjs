import { checkNode } from '../host/launch/checkNode.mjs';

checkNode();
// Without `await`, as in host/start.mjs.
import('./runChecks.mjs').then(({ runChecks }) => runChecks()).then((code) => process.exit(code));
