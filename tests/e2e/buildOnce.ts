import { resolve } from 'node:path';
import { buildApp } from '../../host/launch/buildApp.mjs';

/** Before any test starts the app: two builds at a time would take each other's files away. */
export default (): Promise<void> => buildApp(resolve('.'));
