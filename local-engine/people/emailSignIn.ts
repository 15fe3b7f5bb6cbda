import type { Engine, Workspace } from '../context';
import { accountOfEmail } from './accounts';
import { giveCode, takeCode } from './emailCodes';
import { needWelcome } from './invitations';
import { openAfterSecondFactor } from './secondFactor';
import { ALL_SCOPES } from './sessions';
import { noteVisit } from './visits';

/** Who signs in by e-mail, and from where. */
interface Comer {
  email: string;
  /** The computer that asks. */
  sender: string;
  /** The browser, if the account has used it before. Its codes and tries are its own. */
  browser: string | undefined;
  /** The link that invites them, if they have come by one. */
  invitedBy: string | undefined;
}

const keyOf = ({ email, browser = '' }: Comer) => `${email} ${browser}`;

export async function sendSignInCode(engine: Workspace, comer: Comer): Promise<void> {
  const { email, browser, sender, invitedBy } = comer;
  const asker = browser ?? sender;
  engine.tries.from(asker, () => needWelcome(engine, email, invitedBy !== undefined));
  engine.tries.letterFrom(asker);
  await giveCode(engine, keyOf(comer), email, asker);
}

export function signInByCode(engine: Engine, comer: Comer, code: string, agent: string) {
  const { email, browser, sender, invitedBy } = comer;
  return engine.tries.from(browser ?? sender, () => {
    takeCode(engine, keyOf(comer), code, browser);
    // An invitation may have ended since the code was sent.
    needWelcome(engine, email, invitedBy !== undefined);
    return signInReader(engine, { email, agent, invitedBy });
  });
}

/** Lets in who has shown to read the letters of an address. */
export function signInReader(
  engine: Engine,
  { email, agent, invitedBy }: Pick<Comer, 'email'> & Partial<Comer> & { agent: string },
) {
  const accountId = accountOfEmail(engine, email);
  if (invitedBy) noteVisit(engine, invitedBy, accountId);
  return openAfterSecondFactor(engine, { accountId, scopes: ALL_SCOPES, agent });
}
