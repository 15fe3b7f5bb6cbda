/** Stands in for the mail servers of a bot's mailbox: it refuses the password "wrong", and takes
 * any other without keeping it. No letter is read or sent. */
export function signInToMail(password: string): { error?: string } {
  return password === 'wrong' ? { error: 'The practice mail server refused this password.' } : {};
}
