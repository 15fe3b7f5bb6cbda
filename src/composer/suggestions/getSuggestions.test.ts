/*
 * Tests which entries are offered for "/" and "@", in which order, and what text they insert.
 */
import { expect, it } from 'vitest';
import { makeBot, makeMessage } from '../../shell/engineState/testEngine';
import { getSlashSuggestions, mentionSuggestions } from './getSuggestions';

it('suggests only available slash commands and enabled skills', () => {
  const skill = { description: 'Weekly', enabled: true, warnings: [] };
  // The double space shows that the id keeps the name unchanged, while the inserted text turns the
  // whole gap into one hyphen.
  const skills = [
    { ...skill, name: 'Tax  report' },
    { ...skill, name: 'Off', enabled: false },
  ];
  // Without `onOpenSkills` and `onConnectApps`, the entries 'skills' and 'apps' must be missing.
  const callbacks = { onAttach: () => {}, onTeach: () => {} };
  const items = getSlashSuggestions(skills, callbacks);
  expect(items.map(({ id }) => id)).toEqual(['find', 'attach', 'teach', 'skill:Tax  report']);
  expect(items.at(-1)).toMatchObject({ insert: '/Tax-report', hint: 'Weekly' });
});

it('suggests the other bots and the newest file of each name for a mention', () => {
  // The path contains the message id, so the expected ids reveal which message a file was taken
  // from.
  const message = (id: string, ...names: string[]) =>
    makeMessage(id, 0, {
      attachments: names.map((name) => ({ kind: 'file', name, path: `${id}/${name}` })),
    });
  const bots = [makeBot('a'), makeBot('b', { name: 'Mira "M" Li' })];
  // The messages are passed oldest first. `x.txt` occurs in both and must come from 'new', and bot
  // 'a' is left out because it is selected.
  const items = mentionSuggestions(bots, 'a', [
    message('old', 'x.txt', 'y.txt'),
    message('new', 'x.txt'),
  ]);
  expect(items.map(({ id, insert }) => [id, insert])).toEqual([
    ['bot:b', '@"Mira M Li"'],
    ['file:new/x.txt', '@x.txt'],
    ['file:old/y.txt', '@y.txt'],
  ]);
});
