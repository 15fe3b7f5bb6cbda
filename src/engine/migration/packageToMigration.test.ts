import { expect, test } from 'vitest';
import { expectSinglePass } from '../testSpeed';
import { packageToMigration } from './packageToMigration';

test('reads thousands of agents, routines and skills quickly', async () => {
  const names = Array.from({ length: 40_000 }, (_, index) => `n${index}`);
  const whole = {
    agents: names.map((name) => ({ name, skills: [name] })),
    routines: names.map((agent) => ({ agent, name: 'Daily', prompt: `Ask ${agent}` })),
    skills: names.map((name) => ({ name, instructions: `Do ${name}` })),
  };
  await expectSinglePass(() => {
    const last = packageToMigration(whole, 'grok_bot').agents.at(-1);
    expect(last).toMatchObject({
      skills: [{ instructions: 'Do n39999' }],
      routines: [{ prompt: 'Ask n39999' }],
    });
  });
});
