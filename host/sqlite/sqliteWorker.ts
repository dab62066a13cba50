import { serveFromThread } from '../calls/serveFromThread';
import { type DatabaseToOpen, openSqliteConnection } from './openSqliteConnection';

serveFromThread((database: DatabaseToOpen) => openSqliteConnection(database));
