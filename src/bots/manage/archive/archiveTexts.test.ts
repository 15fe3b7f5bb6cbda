/*
 * Checks that engine failures during archiving and permanent deletion turn into the right
 * sentences for the user, and that only the stored name confirms a deletion. The errors are built
 * by hand, so message, status and code vary independently. The expectations match the English
 * texts, so the translations load before the first case.
 */
import { beforeAll, expect, it } from 'vitest';
import { EngineError } from '../../../engine/errors';
import { loadAllTexts } from '../../../i18n/loadTexts';
import {
  archiveErrorText,
  confirmNameMatches,
  deleteForeverErrorText,
  getExactName,
} from './archiveTexts';

beforeAll(loadAllTexts);

// In the third row the message says nothing useful, and the flag on the bot is enough. In the
// fourth the message would match, but with status 403 it is not examined.
it.each([
  ["The default bot can't be deleted or archived.", 400, {}, /^The main Tolva can't be archived/],
  ['This bot is the Chief of Staff.', 400, {}, /^Choose another Chief of Staff first/],
  ['No.', 400, { isDefault: true }, /^The main Tolva/],
  ['This bot is the chief of staff.', 403, {}, /^This action is not available/],
])('explains why a bot cannot be archived: %s (%i)', (message, status, bot, text) => {
  const failure = new EngineError(message, status);
  expect(archiveErrorText(failure, { isDefault: false, ...bot })).toMatch(text);
});

// A known code wins over the status, as default_bot_protected with 404 shows. An unknown code
// falls back to the status: 404 reads as not found, 503 gets the general engine text.
it.each([
  ['bot_busy', 409, /^The bot is working right now/],
  ['bot_not_found', 404, /already deleted or not found/],
  ['something_new', 404, /already deleted or not found/],
  ['default_bot_protected', 404, /^The main Tolva can't be deleted/],
  ['something_new', 503, /^Tolva /],
])('explains why a bot cannot be deleted: %s (%i)', (code, status, text) => {
  expect(deleteForeverErrorText(new EngineError('', status, code))).toMatch(text);
});

it('requires the exact original name of the bot to confirm its deletion', () => {
  const name = getExactName({ name: 'Connections helper', rawName: 'Composio  helper' });
  const typed = ['Composio  helper', 'Composio helper', 'composio  helper', 'Composio  helper '];
  expect(typed.map((text) => confirmNameMatches(text, name))).toEqual([true, false, false, false]);
  expect(confirmNameMatches('', getExactName({ name: '—', rawName: '' }))).toBe(false);
});
