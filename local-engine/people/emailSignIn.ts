import type { Engine, Workspace } from '../context';
import { requireCanSignIn } from './accountInvites';
import { findOrCreateAccount } from './accounts';
import { consumeCode, sendCode } from './emailCodes';
import { startSecondFactor } from './secondFactor';
import { ALL_SCOPES } from './sessions';
import { recordVisit } from './visits';

/** A person who signs in by e-mail. */
interface EmailSignIn {
  email: string;
  /** The IP address of the requesting device. */
  sender: string;
  /**
   * Set if the account has used this browser before. Such a browser has its own codes and its own
   * limit of wrong ones.
   */
  browser: string | undefined;
  /** The invitation link through which the person came, if there is one. */
  invitedBy: string | undefined;
}

const codeKeyOf = ({ email, browser = '' }: EmailSignIn) => `${email} ${browser}`;

export async function sendSignInCode(engine: Workspace, signIn: EmailSignIn): Promise<void> {
  const { email, browser, sender, invitedBy } = signIn;
  const requester = browser ?? sender;
  engine.rateLimiter.attempt(requester, () =>
    requireCanSignIn(engine, email, invitedBy !== undefined),
  );
  engine.rateLimiter.countMail(requester);
  await sendCode(engine, codeKeyOf(signIn), email, requester);
}

export function signInByCode(engine: Engine, signIn: EmailSignIn, code: string, agent: string) {
  const { email, browser, sender, invitedBy } = signIn;
  return engine.rateLimiter.attempt(browser ?? sender, () => {
    consumeCode(engine, codeKeyOf(signIn), code, browser);
    // The invitation may have been revoked since the code was sent.
    requireCanSignIn(engine, email, invitedBy !== undefined);
    return signInByVerifiedEmail(engine, { email, agent, invitedBy });
  });
}

/** Signs in a person who has proven to own an e-mail address. */
export function signInByVerifiedEmail(
  engine: Engine,
  {
    email,
    agent,
    invitedBy,
  }: Pick<EmailSignIn, 'email'> & Partial<EmailSignIn> & { agent: string },
) {
  const accountId = findOrCreateAccount(engine, email);
  if (invitedBy) recordVisit(engine, invitedBy, accountId);
  return startSecondFactor(engine, { accountId, scopes: ALL_SCOPES, agent });
}
