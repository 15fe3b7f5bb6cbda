import { MailError } from '../mail/signInToMail';

/**
 * Simulates the mail servers that a test cannot reach. It rejects the password "wrong" and
 * accepts any other. No mail is read or sent.
 */
export function signInToSimulatedMail(password: string): void {
  if (password === 'wrong') throw new MailError('The practice mail server refused this password.');
}
