import { createRequire } from 'node:module';
import { Worker } from 'node:worker_threads';
import type { Value } from './database';

const library = createRequire(import.meta.url).resolve('libsql');

/** Text, so that it runs in the built engine and in tests alike. */
const source = `
  const { parentPort, workerData: { library, path, statements } } = require('node:worker_threads');
  const Libsql = require(library);
  const db = new Libsql(path);
  try {
    db.exec('PRAGMA foreign_keys = ON');
    for (const [sql, ...values] of statements) db.prepare(sql).run(values);
  } catch ({ code, message }) {
    parentPort.postMessage({ code, message });
  } finally {
    db.close();
  }
`;

/** Works through a whole database file in a thread of its own, while the engine answers. */
export function runApart(path: string, statements: [sql: string, ...Value[]][]): Promise<void> {
  return new Promise((resolve, reject) => {
    const thread = new Worker(source, { eval: true, workerData: { library, path, statements } });
    thread.unref();
    thread.once('message', ({ code, message }) =>
      reject(Object.assign(new Error(message), { code })),
    );
    thread.once('error', reject);
    thread.once('exit', () => resolve());
  });
}
