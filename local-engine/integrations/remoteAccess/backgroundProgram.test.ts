/*
 * Checks that `stop` finishes although a detached child process keeps the output of the program
 * open.
 */
import { setTimeout as wait } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { startBackgroundProgram } from './backgroundProgram';

test('a program has stopped although a process that left it still holds its output', async () => {
  // The child lives for 30 seconds, longer than the 20 seconds allowed below, so waiting for its
  // output to close would lose the race.
  const code = `const { spawn } = require('node:child_process');
    const options = { detached: true, stdio: 'inherit' };
    spawn(process.execPath, ['-e', 'setTimeout(() => {}, 30_000)'], options).unref();
    setInterval(() => console.log('ready'), 100);`;
  const program = await startBackgroundProgram(process.execPath, ['-e', code], /ready/);
  expect(program.isRunning()).toBe(true);
  const stopped = program.stop().then(() => 'stopped');
  expect(await Promise.race([stopped, wait(20_000, 'still waiting')])).toBe('stopped');
  expect(program.isRunning()).toBe(false);
});
