// @vitest-environment jsdom
import { expect, it } from 'vitest';
import { connectedEngine } from '../../shell/engineState/testEngine';
import { findBusyTeammates } from './TeammatesWorking';

it('lists up to four other bots that are busy', async () => {
  const { bots } = await connectedEngine();
  const [bot] = bots;
  if (!bot) throw new Error('no bot');
  // Only 'c' is idle and 'a' is passed as the selected bot. That leaves 'b', 'd', 'e' and 'f',
  // which is just the limit of four.
  const many = ['a', 'b', 'c', 'd', 'e', 'f'].map((id) => ({ ...bot, id, busy: id !== 'c' }));
  expect(findBusyTeammates(many, 'a').map(({ id }) => id)).toEqual(['b', 'd', 'e', 'f']);
});
