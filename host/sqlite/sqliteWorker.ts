import { workerData } from 'node:worker_threads';
import Database from 'better-sqlite3';
import { serveFromThread } from '../calls/serveFromThread';
import { SqliteConnection } from './SqliteConnection';

serveFromThread(new SqliteConnection(new Database(workerData as string, { timeout: 5_000 })));
