import { parentPort, workerData } from 'node:worker_threads';
import Database from 'better-sqlite3';
import type { Frame } from '../../src/native/host/frames';
import { CallServer } from '../calls/CallServer';
import { methodsOf } from '../calls/methodsOf';
import { SqliteConnection } from './SqliteConnection';

const port = parentPort;
if (!port) throw new Error('This file runs in a thread of its own');

const database = new Database(workerData.file as string, { timeout: 5_000 });
// Without its port the thread has nothing left to do and ends; the answer goes out before.
const connection = new SqliteConnection(database, () => setImmediate(() => port.close()));
const server = new CallServer((frame) => port.postMessage(frame), connection);
port.on('message', (frame: Frame) => server.receive(frame));
port.postMessage(methodsOf(connection));
