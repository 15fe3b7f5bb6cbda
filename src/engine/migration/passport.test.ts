import { expect, test } from 'vitest';
import {
  addPassportCard,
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

const addCards = (text: string) => {
  const agent = newMigrationAgent('claude-main', '', 'Claude', 0);
  addMemoryCards(agent, [text], 'export');
  return agent.passport.cards;
};

test('keeps memories that begin alike, and leaves out only those with the same text', () => {
  const alike = [
    'Dr. Meier is my dentist',
    'Dr. Klein is my GP',
    'St. Gallen is where I grew up',
    'St. Moritz is where we ski',
    'z. B. Bach mag ich',
    'z. B. Jazz mag ich nicht',
    'г. Казань — родной',
    'г. Минск — там мама',
    'My bank is in Zürich. I pay the rent from there.',
    'My bank is in Zürich. Never call before ten.',
  ];
  const repeated = ['dr. meier   is my dentist', 'Dr. Klein is my GP'];
  const cards = addCards([...alike, ...repeated].map((one) => `- ${one}`).join('\n'));
  expect(cards.map(({ body }) => body)).toEqual(alike);
  expect(cards[0]?.title).toBe('Dr. Meier is my dentist');
  const reversed = addCards([...alike].reverse().join('\n\n'));
  expect(reversed.map(({ id }) => id).reverse()).toEqual(cards.map(({ id }) => id));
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

test('compares only the first real sentence of the messages that ask to remember something', () => {
  const collector = createRememberCollector();
  const agent = newMigrationAgent('a', '', 'Claude', 0);
  addMemoryCards(agent, ['I prefer short answers.'], 'export');
  for (const text of [
    'Remember that I prefer short answers. What is a quark?',
    'Remember that Dr. Meier is my dentist. When does he open?',
    'Remember that Dr. Klein is my GP',
    'Remember that Dr. Meier is my dentist. Where is he?',
    'Remember this:\nMy flat is number 5',
    'Remember this:\nMy son is allergic to nuts',
    'Запомни: ул. Мира, дом 5',
    'Запомни: ул. Мира, дом 7',
  ]) {
    collector.add('a', createMessage(text));
  }
  for (const { card } of collector.cards()) addPassportCard(agent, card);
  expect(agent.passport.cards.map(({ body }) => body.replace(/^\S+ (?:that )?/, ''))).toEqual([
    'prefer short answers.',
    'Dr. Meier is my dentist. When does he open?',
    'Dr. Klein is my GP',
    'this:\nMy flat is number 5',
    'this:\nMy son is allergic to nuts',
    'ул. Мира, дом 5',
    'ул. Мира, дом 7',
  ]);
});

test('writes the enabled memory cards to the memory file without duplicates', () => {
  const agent = newMigrationAgent('claude-main', '', 'Claude', 0);
  addMemoryCards(
    agent,
    ['- Likes green tea\n- likes   green tea\n- We agreed on Monday'],
    'export',
  );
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
