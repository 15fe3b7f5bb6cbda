import { collapseText, cutText } from '../../src/engine/migration/text';
import { ApiError } from '../base/http/apiError';
import { isThisComputer } from '../base/http/requestGuard';
import { languageOf, translate } from '../base/texts/language';
import type { Workspace } from '../context';
import { createInvite, revokeInvite } from './roomInvites';
import { getPersonName, type RoomContext } from './roomMembers';

const EMAIL = /^[^\s@]+@[^\s@]+\.[^\s@]{2,}$/;

/**
 * Returns the workspace with the language of the recipient. Without an account there, it is the
 * language of the sender.
 */
function withReaderLanguage(workspace: Workspace, email: string): Workspace {
  const sql = 'SELECT id FROM accounts WHERE email = ?';
  const id = workspace.db.first<{ id: string }>(sql, email.toLowerCase())?.id ?? '';
  return { ...workspace, language: workspace.languages.get(id) ?? languageOf(workspace) };
}

const MAX_NAME_LENGTH = 60;

/**
 * Writes a name or title into a letter, where it belongs in quotation marks. Mail programs turn
 * addresses and phone numbers into links, also without "https://".
 */
const toLetterText = (text: string): string =>
  cutText(
    collapseText(text)
      .replace(/[\\@＠]|[.:．：。｡](?=\S)/g, ' ')
      .replace(/\d(?:[ ()/-]*\d){8,}/g, '…'),
    MAX_NAME_LENGTH,
  );

/**
 * Sends a personal invite link. Returns the link if no e-mail was sent, so that the sender can
 * pass it on.
 */
export async function inviteByEmail(
  context: RoomContext,
  email: string,
  origin: string,
): Promise<string | undefined> {
  const { workspace, room } = context;
  if (!EMAIL.test(email)) {
    throw new ApiError(400, 'bad_email', 'This is not an email address.', 'email');
  }
  workspace.rateLimiter.countMail(workspace.person);
  const { id, url } = createInvite(context, '7d', origin, email);
  if (workspace.mailer.sendsMail && isThisComputer(new URL(origin).host)) {
    // A loopback address in an e-mail would lead to the recipient's own computer.
    return url;
  }
  const reader = withReaderLanguage(workspace, email);
  const values = {
    person: toLetterText(getPersonName(reader, workspace.person)),
    room: toLetterText(room.settings.title),
    url,
  };
  try {
    await workspace.mailer.send({
      to: email,
      subject: translate(reader, '“{person}” invites you to the room “{room}”', values),
      text: translate(
        reader,
        '“{person}” invites you to the room “{room}” in Tolva, where people and bots talk together.\n\n{url}\n\nSign in there with your email address. The link is only for you and works for seven days.',
        values,
      ),
    });
  } catch (error) {
    revokeInvite(context, id);
    throw error;
  }
  return workspace.mailer.sendsMail ? undefined : url;
}
