import type { Engine } from '../context';
import { accountOfEmail } from './accounts';
import { giveCode, takeCode } from './emailCodes';
import { needWelcome } from './invitations';
import { openAfterSecondFactor } from './secondFactor';
import { ALL_SCOPES } from './sessions';

/** `sender` is the computer that asks for the code. */
export async function sendSignInCode(
  engine: Engine,
  email: string,
  sender: string,
  isInvited = false,
): Promise<void> {
  engine.tries.from(sender, () => needWelcome(engine, email, isInvited));
  engine.tries.letterFrom(sender);
  await giveCode(engine, email, email);
}

export function signInByCode(
  engine: Engine,
  email: string,
  code: string,
  agent: string,
  isInvited = false,
) {
  takeCode(engine, email, code);
  // An invitation may have ended since the code was sent.
  needWelcome(engine, email, isInvited);
  return signInReader(engine, email, agent);
}

/** Lets in who has shown to read the letters of an address. */
export function signInReader(engine: Engine, email: string, agent: string) {
  const accountId = accountOfEmail(engine, email);
  return openAfterSecondFactor(engine, { accountId, scopes: ALL_SCOPES, agent });
}
