import { expect, it } from 'vitest';
import { makeBot } from '../shell/engineState/testEngine';
import { displayThreadTitle, isIncidentThread, mainBotId } from './mainBot';

const main = makeBot('main', { isDefault: true });
const chief = makeBot('chief', { chiefOfStaff: true });

it.each([
  ['the one the engine marks', [main, chief], 'chief'],
  [
    'the default one, while the marked one is archived',
    [main, { ...chief, hidden: true as const }],
    'main',
  ],
  ['nobody among others', [makeBot('a')], null],
])('selects as the main bot %s', (_case, bots, id) => {
  expect(mainBotId(bots)).toBe(id);
});

it.each([
  ['⚠️ Team  incidents', true],
  ['  INCIDENTS ', true],
  ['problem to look at', true],
  ['❗Проблемы и ошибки', true],
  ['Инциденты команды', true],
  ['Incident report', false],
  ['инцидент', false],
  ['⚠️⚠️ incidents', false],
])('recognizes by its title whether a thread reports problems: %s', (title, isIncident) => {
  expect(isIncidentThread({ title })).toBe(isIncident);
  expect(displayThreadTitle(title)).toBe(isIncident ? 'Problems to look at' : title);
});
