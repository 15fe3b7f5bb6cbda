/*
 * Checks that long messages which almost fit a pattern do not block the engine for others while
 * they are matched.
 */
import { afterEach, beforeEach, test } from 'vitest';
import { expectOthersAnswered } from '../../../src/engine/testSpeed';
import { TestEngine } from '../../testEngine';

let tolva: TestEngine;
beforeEach(async () => {
  tolva = await TestEngine.start();
});
afterEach(() => tolva.remove());

/**
 * Short enough to keep the texts below the limit of 2000 characters, so the patterns really run.
 */
const gap = ' '.repeat(1900);

test.each([
  ['a routine to move', `Move${gap}it`],
  ['a term to remember', `Remember for all${gap}it`],
  ['a command for a server', `Run${gap}it`],
  ['the choice in an app', `🧩 ${'«'.repeat(150_000)}`],
])('finds soon that a message does not name %s', async (_, text) => {
  await expectOthersAnswered(() => tolva.ask(text));
});
