/*
 * Renders the switcher with three versions and checks the shown position and which version each
 * arrow selects, at both ends of the list and for an unknown id.
 */
import { cleanup, fireEvent, screen } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import { makeMessage } from '../../../shell/engineState/testEngine';
import { createEngineWithMessages, makeChatParts, renderInChat } from '../../testing/testChat';
import { BranchSwitcher } from './BranchSwitcher';

afterEach(cleanup);

// Each row holds the current id, the shown position and the ids expected from the two arrows;
// undefined marks an arrow that leads nowhere. The id 'gone' is not in the list and counts as the
// first version.
it.each([
  ['a', '1 / 3', [undefined, 'b']],
  ['c', '3 / 3', ['b', undefined]],
  ['gone', '1 / 3', [undefined, 'b']],
])(
  'switches from version %s to the previous and next version',
  async (currentId, position, [before, after]) => {
    const versions = ['a', 'b', 'c'].map((id, at) => makeMessage(id, at, { role: 'user' }));
    const onSwitch = vi.fn();
    renderInChat(
      <BranchSwitcher
        versions={versions}
        currentId={currentId}
        onSwitch={onSwitch}
        disabled={false}
      />,
      makeChatParts(await createEngineWithMessages([])),
    );
    expect(screen.getByRole('group').textContent).toBe(position);
    // Both arrows are clicked in each case. The currentId prop stays the same in between, so both
    // clicks start from the same version.
    for (const name of ['Previous version', 'Next version']) {
      fireEvent.click(screen.getByRole('button', { name }));
    }
    // An arrow without a target must not call onSwitch at all. For 'c' the expected ids ['b',
    // undefined] shrink to ['b'], so an extra call would fail the test.
    expect(onSwitch.mock.calls.flat()).toEqual([before, after].filter(Boolean));
  },
);
