/*
 * Checks how memoryItemsFromNote turns a memory note and topic names into one list: which lines
 * count as facts, how they are cleaned up, and how duplicates, the limit and a missing memory are
 * handled.
 */
import { expect, it } from 'vitest';
import type { BotMemory } from '../../../engine/endpoints/memory';
import { memoryItemsFromNote } from './memoryItems';

/**
 * Builds a memory whose topic paths follow from the names, so 'travel' gets the id
 * 't:memory/travel.md'.
 */
const memory = (text: string, topics: string[] = []): BotMemory => ({
  text,
  truncated: false,
  topics: topics.map((name) => ({ name, path: `memory/${name}.md`, modifiedAt: 0 })),
});

it('lists the bullet points of the memory note, then the names of the other notes', () => {
  // Three lines become facts. The heading, '-no blank' and 'Plain words' lack a list marker
  // followed by a blank, 'ok' is shorter than three characters, and '**Two** dogs' equals an
  // earlier fact once the asterisks are gone.
  const text = [
    '# About you',
    '- **Prefers**   short answers',
    '  2) Two dogs\r',
    '* **Two** dogs',
    '* Early riser',
    '• ok',
    '-no blank',
    'Plain words',
  ].join('\n');
  // A duplicate uses up no number, so 'Early riser' gets n2. The topic 'Two dogs' is dropped
  // because the note already has that text.
  expect(memoryItemsFromNote(memory(text, ['travel', 'Two dogs']))).toEqual([
    { id: 'n0', text: 'Prefers short answers', source: 'note' },
    { id: 'n1', text: 'Two dogs', source: 'note' },
    { id: 'n2', text: 'Early riser', source: 'note' },
    { id: 't:memory/travel.md', text: 'travel', source: 'topic' },
  ]);
  // The default limit of 60 counts notes and topics together. Facts 0 to 59 fill it, so neither
  // Fact 60 nor the topic 'travel' gets in.
  const many = Array.from({ length: 80 }, (_, index) => `- Fact ${index}`).join('\n');
  const items = memoryItemsFromNote(memory(many, ['travel']));
  expect([items.length, items.at(-1)?.text]).toEqual([60, 'Fact 59']);
  expect(memoryItemsFromNote(null)).toEqual([]);
});
