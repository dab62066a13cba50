import Database from 'better-sqlite3';
import { serveFromThread } from '../calls/serveFromThread';
import { SqliteConnection } from './SqliteConnection';

serveFromThread((file: string) => new SqliteConnection(new Database(file, { timeout: 5_000 })));
