/*
 * Checks which buttons stand below an answer that a limit or the lender of a shared bot has
 * stopped. Each case combines an error code with a state of the loan, which is put into the
 * selected bot before rendering.
 */
import { cleanup, screen } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import { omitUndefined } from '../../engine/records/copyFields';
import { normalizeLease } from '../../engine/records/lease';
import { makeMessage } from '../../shell/engineState/testEngine';
import { createEngineWithMessages, makeChatParts, renderInChat } from '../testing/testChat';
import { FailedAnswerNote } from './FailedAnswerNote';

afterEach(cleanup);

// Every case has stoppedByCap set, but a loanCode takes precedence, so only the first offers the
// spending settings. In the last case the loan is active, yet 100 percent usage still rules out a
// retry.
it.each([
  ["the user's own spending limit", {}, undefined, ['Spending and limits', 'Retry']],
  ['expired access to a shared bot', { loanCode: 'ERR_LEASE_EXPIRED_READONLY' }, null, []],
  ['a pause of the shared bot', { loanCode: 'ERR_GRANT_PAUSED' }, { status: 'paused' }, []],
  [
    'a pause of the shared bot that is over',
    { loanCode: 'ERR_GRANT_PAUSED' },
    { status: 'active' },
    ['Retry'],
  ],
  [
    'the used-up limit of a shared bot',
    { loanCode: 'ERR_CAP_EXCEEDED' },
    { status: 'active', cap_unit: 'tokens', cap_amount: 1000, usage_pct: 100 },
    [],
  ],
])(
  'offers only useful buttons after an answer was stopped by %s',
  async (_, more, shared, names) => {
    const question = makeMessage('q', 1, { role: 'user', text: 'Hello' });
    const end = {
      role: 'bot',
      text: 'It ends here.',
      hasFailed: true,
      stoppedByCap: true,
    } as const;
    const message = makeMessage('m', 2, { ...end, ...more });
    const parts = makeChatParts(await createEngineWithMessages([question, message]));
    const state = parts.engine.get();
    // Null and undefined skip the normalizing. Undefined is then left out, so the bot keeps its
    // own value, while null overwrites it.
    const lease = shared && normalizeLease(shared);
    const selectedBot = state.selectedBot && {
      ...state.selectedBot,
      ...omitUndefined({ shared: lease }),
    };
    vi.spyOn(parts.engine, 'get').mockReturnValue({ ...state, selectedBot });
    renderInChat(<FailedAnswerNote retry={{ question, isLast: true }} {...message} />, parts);
    // Uses queryAllByRole because some cases expect no button, where getAllByRole would throw.
    expect(screen.queryAllByRole('button').map(({ textContent }) => textContent)).toEqual(names);
  },
);
