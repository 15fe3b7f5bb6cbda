/*
 * Runs setup.mjs in a new Node process and checks its exit code. `--import` loads a small module
 * first, which replaces `process.versions` before the script reads it.
 */
import { spawnSync } from 'node:child_process';
import { expect, it } from 'vitest';

it.each([
  ['18.20.8', 1],
  ['20.18.3', 1],
  ['20.19.0', 0],
  ['21.7.3', 1],
  ['22.11.0', 1],
  ['22.12.0', 0],
  ['23.0.0', 0],
  ['26.1.0', 0],
])('with Node.js %s, the set-up ends with code %i', (node, code) => {
  const versions = JSON.stringify({ value: { node } });
  const pretend = `data:text/javascript,Object.defineProperty(process,'versions',${versions})`;
  const { status } = spawnSync(process.execPath, ['--import', pretend, 'scripts/setup.mjs']);
  expect(status).toBe(code);
});
