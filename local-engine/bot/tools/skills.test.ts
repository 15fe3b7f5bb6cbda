/*
 * Checks how the skills of a bot reach the model: as a list in the system prompt, as results of
 * the "skill" tool, and as text sent along with a "/name" message. The tests run a whole engine
 * against a scripted model. Replies that call a tool must be set before the question is asked, and
 * the checks then read the last request that the model received.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { workspaceOf } from '../../context';
import { TestModel, toolCall } from '../../integrations/models/testModel';
import { TestEngine } from '../../testEngine';
import { addSkill } from '../../workspaces/skills/skills';

let tolva: TestEngine;
let model: TestModel;
let bot: string;

beforeEach(async () => {
  // Both start afresh for each test, so no skill or recorded request is left over from the test
  // before.
  [tolva, model] = await Promise.all([TestEngine.start(), TestModel.start()]);
  await tolva.connectModel(model, 'large');
  bot = `/api/bots/${(await tolva.mainBot()).id}`;
});
afterEach(() => Promise.all([tolva.remove(), model.stop()]));

/**
 * The system prompt is the first message of a request. Only the latest request is read, so this
 * must be called after the turn that it is to check.
 */
const getSystemPrompt = () => String(model.requests.at(-1)?.messages[0]?.content);
const learn = (name: string, text: string) => tolva.call('POST', `${bot}/skills`, { name, text });

test('the prompt lists only the enabled skills, and the bot reads the one that it needs', async () => {
  await learn('letters', 'description: Writes short letters\n\nNever more than five lines.');
  await learn('old-letters', 'Writes long letters.');
  await tolva.call('PATCH', `${bot}/skills/old-letters`, { enabled: false });
  await tolva.call('PUT', `${bot}/skills-library`, { skills: ['weekly-plan', 'clear-letter'] });
  // The bot has just been given clear-letter. Here it is turned off in the library itself, and
  // must then be missing from the prompt although the bot chose it.
  await tolva.call('PATCH', '/api/skills-library/clear-letter', { enabled: false });
  const read = (name: string) => ({ calls: [{ name: 'skill', arguments: `{"name":"${name}"}` }] });
  // The second name belongs to no skill. It becomes "writing-a-letter", of which "writing" and
  // "letter" are long enough to search with, and "letter" occurs in the line of the letters skill.
  // So the result is that line and not the text.
  model.replies = [read('letters'), read('writing a LETTER'), { text: 'Dear Anna' }];
  await tolva.ask('Write to Anna');

  expect(getSystemPrompt()).toMatch(/^- letters: Writes short letters$/m);
  expect(getSystemPrompt()).toMatch(/^- weekly-plan: /m);
  expect(getSystemPrompt()).toMatch(/^- tolva-help: /m);
  expect(getSystemPrompt()).not.toMatch(/old-letters|clear-letter|five lines/);
  // The last request repeats the whole turn, so it holds the results of both calls in their order.
  const results = model.requests.at(-1)?.messages.filter(({ role }) => role === 'tool');
  expect(results?.map(({ content }) => content)).toEqual([
    expect.stringContaining('Never more than five lines.'),
    '- letters: Writes short letters',
  ]);
});

test('the help skill returns only the section that was asked for', async () => {
  const read = (input: object) => ({
    calls: [toolCall('skill', input)],
  });
  // The first call asks about a topic. The second names no skill, and no listed line has "lend",
  // "bot" or "friend" in it, so the name itself becomes the question to the skill with parts. The
  // third has no question, so it gets the titles without a section.
  model.replies = [
    read({ name: 'tolva-help', about: 'How do I put a chat into the archive?' }),
    read({ name: 'lend my bot to a friend' }),
    read({ name: 'tolva-help' }),
    { text: 'Just ask me.' },
  ];
  await tolva.ask('How do I put a chat into the archive?');
  const results = model.requests.at(-1)?.messages.filter(({ role }) => role === 'tool') ?? [];
  const headings = results.map(({ content }) => String(content).match(/^## \w+/gm));
  expect(headings).toEqual([['## Chats'], ['## Lend'], null]);
  expect(results[2]?.content).toMatch(/^- Lend a bot/m);

  // The words after the command serve as the question, so a called skill with parts is shortened
  // in the same way.
  await tolva.ask('/tolva-help lend a bot');
  const called = String(model.requests.at(-1)?.messages.at(-1)?.content);
  expect(called.match(/^## \w+/gm)).toEqual(['## Lend']);
});

test('a skill called by the user is sent in full with that message only', async () => {
  await learn('Weekly report', 'description: Sums up a week\n\nWrite five lines.');
  // Command names are compared in lower case with hyphens for spaces, so this finds "Weekly
  // report". The skill is not marked to be read in parts, so "for July" does not shorten it.
  await tolva.ask('/Weekly-report for July');
  await tolva.ask('Thanks');
  const userMessages = model.requests.at(-1)?.messages.filter(({ role }) => role === 'user') ?? [];
  const hasSkill = userMessages.map(({ content }) =>
    /Follow it:.*five lines/s.test(String(content)),
  );
  // The second request still carries the first message with its skill, while "Thanks" gets none.
  expect(hasSkill).toEqual([true, false]);
  expect(getSystemPrompt()).not.toContain('five lines');
});

test('hundreds of skills take little of the context window, and can be found by search', async () => {
  const w = workspaceOf(tolva.engine, 'local');
  const id = (await tolva.mainBot()).id;
  for (let number = 100; number < 500; number += 1) {
    // Each text has about 250 characters, so all 400 together would come to some 100,000, far
    // above the limit checked below.
    const text = `Work number ${number}. ${'More words. '.repeat(20)}`;
    addSkill(w, id, { name: `skill-${number}`, text });
  }
  // No skill is called just "499". Three characters are enough for a search word, so it is looked
  // up in the listed lines and finds skill-499.
  const call = { name: 'skill', arguments: '{"name":"499"}' };
  model.replies = [{ calls: [call] }, { text: 'Found.' }];
  await tolva.ask('Do number 499');
  expect(getSystemPrompt().length).toBeLessThan(9000);
  // Three digits mean that at least 100 skills were left out of the list.
  expect(getSystemPrompt()).toMatch(/and \d{3} more/);
  expect(JSON.stringify(model.requests.at(-1)?.messages.at(-1))).toContain('skill-499');
});
