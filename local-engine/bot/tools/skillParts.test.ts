/*
 * Checks which part of a skill is picked for a question, and that picking stays fast when both
 * skill and question are very long.
 */
import { expect, test } from 'vitest';
import { expectSinglePass } from '../../../src/engine/testSpeed';
import { readSkillPart } from './skillParts';

const skill = `---
read: in parts
---
Start.

## Chats
Archive a chat, or rename it.

## Lend a bot
Friends can use it. A chat with them stays private.

## Costs
Each chat costs a little. A limit stops it.
`;

test.each([
  ['How do I archive it?', 'Chats'],
  // A title counts more than the text below it.
  ['May I lend a private chat?', 'Lend a bot'],
  ['What does it stop?', 'Costs'],
  ['nothing of this kind', undefined],
])('answers "%s" with the part "%s"', (question, title) => {
  const text = readSkillPart(skill, question);
  // Without a match the result holds just the start and a list of titles with hyphens, so no
  // heading is found and the title is undefined.
  expect(/^## (.*)$/m.exec(text)?.[1]).toBe(title);
});

test('reads a long question quickly', async () => {
  // The stem drops the final "xy", so the number before it keeps all 200,000 stems different.
  const words = Array.from({ length: 200_000 }, (_, index) => `word${index.toString(36)}xy`);
  const longSkill = skill + '\n## More\nAll about words and bots.\n'.repeat(500);
  await expectSinglePass(() => readSkillPart(longSkill, words.join(' ')));
});
