import { MailFailure } from '../mail/signInToMail';

/** Stands in for the mail servers that a test cannot reach: it refuses the password "wrong" and
 * takes any other. No letter is read or sent. */
export function signInToPracticeMail(password: string): void {
  if (password === 'wrong')
    throw new MailFailure('The practice mail server refused this password.');
}
