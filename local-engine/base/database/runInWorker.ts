import { createRequire } from 'node:module';
import { Worker } from 'node:worker_threads';
import type { Value } from './database';

const library = createRequire(import.meta.url).resolve('libsql');

/** The worker's code is a string, so that it runs in the built engine and in tests alike. */
const workerSource = `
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

/**
 * Runs statements that read or write a whole database file. The worker thread keeps the engine
 * responsive.
 */
export function runInWorker(path: string, statements: [sql: string, ...Value[]][]): Promise<void> {
  return new Promise((resolve, reject) => {
    const worker = new Worker(workerSource, {
      eval: true,
      workerData: { library, path, statements },
    });
    worker.unref();
    worker.once('message', ({ code, message }) =>
      reject(Object.assign(new Error(message), { code })),
    );
    worker.once('error', reject);
    worker.once('exit', () => resolve());
  });
}
