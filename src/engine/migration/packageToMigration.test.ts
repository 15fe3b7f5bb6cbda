/*
 * Checks the conversion of packages in three respects: its speed with many agents, the separation
 * of memory notes, and the path from a described assistant through `readAgentExportText` to memory
 * cards. The card tests compare whole lists, so they also fix the order of the cards.
 */
import { expect, test } from 'vitest';
import { readAgentExportText } from '../../migration/converters/readAgentExportText';
import { expectSinglePass } from '../testSpeed';
import { packageToMigration } from './packageToMigration';

test('reads thousands of agents, routines and skills quickly', async () => {
  const names = Array.from({ length: 40_000 }, (_, index) => `n${index}`);
  // Each name links one agent to one skill and one routine, so a scan of the lists for each agent
  // would take 40,000 times 40,000 steps.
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

test('keeps the headings of people, each in its own note', () => {
  // "Facts" is one of the app's own headings and disappears, while "Never mention" stays in front
  // of its item.
  const memory = {
    'MEMORY.md': '## Facts\n\n- Sings',
    'memory/people.md': '# Never mention\n\n- Paul',
  };
  const agent = { name: 'Ada', memory: 'Allergies:\n- Nuts', seed: { memory } };
  const { passport } = packageToMigration({ agents: [agent] }, 'custom_other').agents[0] ?? {};
  expect(passport?.cards.map(({ body }) => body)).toEqual([
    'Allergies: Nuts',
    'Sings',
    'Never mention: Paul',
  ]);
});

test('keeps each memory of a described assistant whole, without the headings of its notes', () => {
  const memories = ['Never mention:\n- Paul\n- Tim', 'Likes tea'];
  const bot = { name: 'Ada', memories, user_facts: ['Born in Bonn'], handover: 'Call Ida.' };
  const written = JSON.stringify({ format: 'grok-bot-export', bots: [bot] });
  const { document } = readAgentExportText(written);
  const { passport } = packageToMigration({ ...document }, 'chatgpt_dots').agents[0] ?? {};
  expect(passport?.cards.map(({ body }) => body)).toEqual([
    'Never mention: Paul',
    'Never mention: Tim',
    'Likes tea',
    'Born in Bonn',
    'Call Ida.',
  ]);
});
