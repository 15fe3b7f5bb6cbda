import { isLoopbackName } from '../base/http/guard';
import { Refusal } from '../base/http/refusal';
import { languageOf, phrase } from '../base/words/language';
import type { Workspace } from '../context';
import { createInvite, revokeInvite } from './invites';
import { nameOfPerson, type Place } from './people';

const ADDRESS = /^[^\s@]+@[^\s@]+\.[^\s@]{2,}$/;

/** Whoever is known here reads a letter in their own language; others have most likely that of the asker. */
function asReader(home: Workspace, email: string): Workspace {
  const sql = 'SELECT id FROM accounts WHERE email = ?';
  const id = home.db.first<{ id: string }>(sql, email.toLowerCase())?.id ?? '';
  return { ...home, language: home.languages.get(id) ?? languageOf(home) };
}

/** Sends somebody a link of their own; they are in once they have opened it. Gives the link where no
 * letter has gone: then the asker hands it on. */
export async function inviteByLetter(
  place: Place,
  email: string,
  origin: string,
): Promise<string | undefined> {
  const { home, room } = place;
  if (!ADDRESS.test(email)) {
    throw new Refusal(400, 'bad_email', 'This is no e-mail address.', 'email');
  }
  home.tries.letterFrom(home.person);
  const { id, url } = createInvite(place, '7d', origin, email);
  if (home.postbox.sendsMail && isLoopbackName(new URL(origin).host)) {
    // From a letter it would lead its reader to their own computer.
    return url;
  }
  const reader = asReader(home, email);
  const values = { person: nameOfPerson(reader, home.person), room: room.settings.title, url };
  try {
    await home.postbox.send({
      to: email,
      subject: phrase(reader, '{person} invites you to the room “{room}”', values),
      text: phrase(
        reader,
        '{person} invites you to the room “{room}” in Tolva, where people and bots talk together.\n\n{url}\n\nSign in there with your e-mail address. The link is for you alone and works for seven days.',
        values,
      ),
    });
  } catch (error) {
    revokeInvite(place, id);
    throw error;
  }
  return home.postbox.sendsMail ? undefined : url;
}
