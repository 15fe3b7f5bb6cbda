/*
 * Checks which permission lines an invitation gives, running raw data through normalizeInvitation
 * first, as guestScopeLines takes only the normalized computer.
 */
import { expect, it } from 'vitest';
import { normalizeInvitation } from '../../engine/records/invitation';
import { guestScopeLines, guestScopeText } from './GuestScopeSummary';

it('lists the permissions on the computer of the author, and none without access to it', () => {
  // The blank entry and the number are dropped before the limit of three folders applies, so ~/C
  // is still listed and ~/D is not.
  const computer_scopes = {
    files: { enabled: true, access: 'read_write', folders: ['~/A', ' ', '~/B', 7, '~/C', '~/D'] },
    browser: { enabled: false },
    approval_mode: 'ask_before_changes',
  };
  const invite = { share_contents_v3: { computer_scopes, allow_owner_bridge: true } };
  const linesOf = (raw: object) => guestScopeLines(normalizeInvitation(raw).computer);
  expect(linesOf(invite).map(guestScopeText)).toEqual([
    'Reads and edits files in the chosen folders: ~/A, ~/B, ~/C',
    'Asks the author before edits and sending',
    'Passwords, keys and deleting files are closed',
  ]);
  // Even the approval and closed lines, which need no scope, must disappear.
  expect(linesOf({ ...invite, allow_owner_bridge: false })).toEqual([]);
});
