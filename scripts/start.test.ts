/*
 * Runs start.mjs while something already listens at its port, and checks which of the two
 * explanations it prints.
 */
import { execFile } from 'node:child_process';
import { createServer } from 'node:http';
import { promisify } from 'node:util';
import { expect, it } from 'vitest';
import { TestListener } from '../local-engine/base/http/testListener';
import { TestEngine } from '../local-engine/testEngine';

/** Runs `npm start` with a new data folder and returns what it prints. */
async function start(port: string): Promise<string> {
  // This folder has no address of an engine, so the script cannot take the running Tolva for its
  // own and exits before it builds anything.
  const env = { ...process.env, PORT: port, TOLVA_DATA: '/nowhere' };
  const run = promisify(execFile)(process.execPath, ['scripts/start.mjs'], { env });
  // Exit code 1 rejects the promise, but the error carries the output too.
  return (await run.catch((error) => error)).stdout;
}

it('says whether a Tolva or another program uses the port', async () => {
  const tolva = await TestEngine.start();
  expect(await start(String(tolva.port))).toMatch(/^Tolva already runs at port \d+ with another/);
  await tolva.remove();

  // An answer of `{}` has no brand, so it does not pass for a Tolva.
  const other = await new TestListener(createServer((_, answer) => answer.end('{}'))).listen();
  expect(await start(new URL(other.url).port)).toMatch(/is in use by another program/);
  await other.stop();
});
