/*
 * Checks how the search compares text and how routines are grouped and ordered. Both tests call
 * the functions directly with small made-up records, so no engine or rendering is involved.
 */
import { describe, expect, it } from 'vitest';
import type { Routine } from '../../../engine/records/types';
import { groupRoutinesByBot, matchesRoutineQuery } from './groupRoutines';

/**
 * The name doubles as the id, and values override the defaults, since they are spread last.
 */
const routine = (name: string, values: Partial<Routine> = {}): Routine => ({
  id: name,
  name,
  prompt: '',
  botId: 'b',
  enabled: true,
  schedule: {},
  nextRunAt: null,
  updatedAt: 0,
  ...values,
});

// The searched text is name, prompt and bot name together, so "mira" finds "News" through its bot.
// "чаи" finds "Чай" because й decomposes into и and a combining mark, which is removed.
describe('searching routines', () => {
  it.each([
    ['ежик', 'Ёжик', true],
    ['cafe', 'Café  Rio', true],
    ['  café rio ', 'Cafe Rio', true],
    ['чаи', 'Чай', true],
    ['mira', 'News', true],
    ['news of', 'News', false],
    ['', 'News', true],
  ])('compares the query "%s" with the routine "%s"', (query, name, isFound) => {
    expect(matchesRoutineQuery({ name, prompt: 'the garden' }, query, 'Mira')).toBe(isFound);
  });
});

// Two bots share the name Mira but keep separate groups, as the id is the key. "Lost" belongs to
// an id that is not among the bots, so that id serves as the name.
it('groups routines by bot, with the enabled ones first', () => {
  const bots = [
    { id: 'b', name: 'Mira' },
    { id: 'c', name: 'Mira' },
    { id: 'a', name: 'Zoe' },
  ];
  const routines = [
    routine('Alpha', { enabled: false }),
    routine('Zeta'),
    routine('Beta'),
    routine('Other', { botId: 'a' }),
    routine('Second', { botId: 'c' }),
    routine('Lost', { botId: 'gone' }),
    routine('Free', { botId: '' }),
  ];
  const names = groupRoutinesByBot(routines, bots, '', 'No bot').map(
    (group) => `${group.botName} (${group.botId}): ${group.routines.map(({ name }) => name)}`,
  );
  expect(names).toEqual([
    'gone (gone): Lost',
    'Mira (b): Beta,Zeta,Alpha',
    'Mira (c): Second',
    'No bot (): Free',
    'Zoe (a): Other',
  ]);
  // No routine contains "zoe" in its own text; only the bot name matches.
  expect(groupRoutinesByBot(routines, bots, 'zoe', '')).toMatchObject([{ botId: 'a' }]);
});
