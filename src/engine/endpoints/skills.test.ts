/*
 * Feeds one stubbed response through `getSkills` and checks which skills of the bot and of the
 * shared library survive, and how they are flagged.
 */
import { expect, it } from 'vitest';
import { EngineClient } from '../client/EngineClient';
import { stubFetch } from '../client/testing/stubFetch';
import { getSkills } from './skills';

const api = new EngineClient();

it('lists the own, staged and enabled shared skills of a bot', async () => {
  stubFetch({
    body: {
      skills: [{ name: 'composio  mail', enabled: true, review: ['Reads mail', 4, ''] }],
      staged: [{ name: 'new' }, {}],
      assignedSkills: ['given', 'off', 'composio  mail'],
      library: [
        { name: 'given', enabled: true },
        { name: 'help', enabled: true, everyBot: true },
        { name: 'off', enabled: false },
        { name: 'other', enabled: true },
        { name: 'composio  mail', enabled: true },
      ],
    },
  });
  // 'off' is assigned but disabled, and 'other' is enabled but neither assigned nor meant for
  // every bot, so both have to be missing. 'composio  mail' is in all three lists and must appear
  // once, as the bot's own skill.
  const skills = await getSkills(api, 'b');
  expect(skills).toMatchObject([
    { name: 'composio  mail', enabled: true, warnings: ['Reads mail'] },
    { name: 'new', enabled: false, staged: true },
    { name: 'given', shared: true },
    { name: 'help', shared: true },
  ]);
  // `toMatchObject` ignores extra properties, so the absence of `staged` needs a check of its own.
  expect(skills[0]?.staged).toBeUndefined();
});
