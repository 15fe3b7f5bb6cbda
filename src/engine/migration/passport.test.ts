import { expect, test } from 'vitest';
import {
  buildArchiveMessage,
  contentHash,
  messageDedupKey,
  newMigrationAgent,
} from './buildDocument';
import { cronScheduleFromImport } from './importedSchedule';
import {
  addMemoryCards,
  classifyMemoryCard,
  createRememberCollector,
  passportMemoryMarkdown,
  splitMemoryItems,
} from './passport';
import { cutText, slugify } from './text';

const createMessage = (text: string, more: object = {}) =>
  buildArchiveMessage({
    source_account: '',
    source_agent: 'claude-main',
    source_thread: 't1',
    source_message_id: '',
    role: 'user',
    at: 1_700_000_000_900,
    text,
    ...more,
  });

test.each([
  ['We decided to launch in May', 'decision'],
  ['Launch is in May', 'project'],
  ['Ship it', 'fact'],
  ['Мягкий тон, без шуток', 'style'],
  ['Одна тонна бумаги', 'fact'],
  ['Следующий шаг: позвонить', 'handover'],
])('classifies "%s" as %s', (text, category) => {
  expect(classifyMemoryCard(text)).toBe(category);
});

test('splits a memory text into separate items without losing any', () => {
  expect(splitMemoryItems('- Likes tea\n- Has a cat\n  1) Named Tom')).toEqual([
    'Likes tea',
    'Has a cat',
    'Named Tom',
  ]);
  expect(splitMemoryItems('One.\nStill one.\n\n\nTwo.')).toEqual(['One.\nStill one.', 'Two.']);
  const notes =
    '# Notes\n\n- Likes roses\n\n  Red ones\n\n## Where things stand\n\nWe plan a party';
  expect(splitMemoryItems(notes)).toEqual(['Likes roses\n\n  Red ones', 'We plan a party']);
  const headed = '**Work context**\n\nRuns a studio.\n\n*Recent months*\n\nPlans **a park**';
  expect(splitMemoryItems(headed)).toEqual(['Runs a studio.', 'Plans **a park**']);
  const emphasized = '**Food**\n\n- **Vegetarian**\n- *No nuts*\n\n**Work**\n\n- Paints';
  expect(splitMemoryItems(emphasized)).toEqual(['**Vegetarian**', '*No nuts*', 'Paints']);
  const words = 'word '.repeat(900).trim();
  const pieces = splitMemoryItems(words);
  expect(pieces).toHaveLength(3);
  expect(pieces.join('')).toBe(words);
  const japanese = '猫が好き。'.repeat(1000);
  expect(splitMemoryItems(japanese).join('')).toBe(japanese);
});

test('collects what the user asked the assistant to remember', () => {
  const collector = createRememberCollector(2);
  collector.add('a', createMessage('Remember that I prefer short answers'));
  collector.add('a', createMessage('Remembering things is hard'));
  collector.add('a', createMessage('Remember me', { role: 'assistant' }));
  collector.add('a', createMessage('Важно — звонить до обеда'));
  collector.add('a', createMessage('My name is Emma'));
  expect(collector.cards().map(({ card }) => [card.category, card.title])).toEqual([
    ['style', 'I prefer short answers'],
    ['fact', 'звонить до обеда'],
  ]);
});

test('writes the enabled memory cards to the memory file without duplicates', () => {
  const agent = newMigrationAgent('claude-main', '', 'Claude', 0);
  addMemoryCards(agent, '- Likes green tea\n- likes   green tea\n- We agreed on Monday', 'export');
  const [tea, monday] = agent.passport.cards;
  expect(agent.passport.cards).toHaveLength(2);
  expect(passportMemoryMarkdown(agent, 'claude_duet')).toBe(
    '# Starting memory from Claude\n\n## Facts\n\n- **Likes green tea**\n\n## Decisions\n\n- **We agreed on Monday**\n',
  );
  for (const card of [tea, monday]) if (card) card.enabled = false;
  expect(passportMemoryMarkdown(agent, 'claude_duet')).toBe('# Starting memory from Claude\n');
});

test('gives a message the same key in a later export', () => {
  const key = (text: string, more?: object) => messageDedupKey(createMessage(text, more).dedup);
  expect(key('Hello\r\n\r\n')).toBe(key('Hello', { at: 1_700_000_000_100 }));
  expect(key('Hello')).not.toBe(key('Hello', { at: 1_700_000_001_000 }));
  expect(key('Hello', { source_message_id: 'm1' })).toBe(
    key('Edited', { source_message_id: 'm1' }),
  );
  // The SHA-256 test vector for "abc".
  expect(contentHash(' abc\n')).toBe(
    'ba7816bf8f01cfea414140de5dae2223b00361a396177a9cb410ff61f20015ad',
  );
});

test('creates ASCII slugs and cuts text without splitting a character', () => {
  expect(slugify('Ça va ?')).toBe('ca-va');
  expect(slugify('Привет')).toBe('');
  expect(cutText(`${'a'.repeat(118)} bc`, 120)).toBe(`${'a'.repeat(118)}…`);
  // Half of a surrogate pair would damage the text permanently.
  expect(cutText('a🦭b', 3)).toBe('a…');
});

test.each([
  [{ cron: '0 9 * * 1', timeZone: 'Europe/Berlin' }, { expression: '0 9 * * 1' }],
  [{ trigger: 'Interval', schedule: '*/5 * * * *' }, { timeZone: 'UTC' }],
  [{ trigger: 'webhook', cron: '0 9 * * 1' }, null],
  [{ cron: '0 0 9 * * 1' }, null],
  [{ cron: '0 9 * * 1', timeZone: 'Mars/Base' }, null],
])('reads the cron schedule of the routine %j, or returns null', (routine, expected) => {
  const schedule = cronScheduleFromImport(routine, 'UTC');
  if (expected) expect(schedule).toMatchObject(expected);
  else expect(schedule).toBeNull();
});
