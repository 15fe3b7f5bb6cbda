import type { Engine } from '../context';
import { accountOfEmail } from './accounts';
import { giveCode, takeCode } from './emailCodes';
import { needWelcome } from './invitations';
import { openAfterSecondFactor } from './secondFactor';
import { ALL_SCOPES } from './sessions';

export function sendSignInCode(engine: Engine, email: string): void {
  needWelcome(engine, email);
  giveCode(engine, email, email);
}

export function signInByCode(engine: Engine, email: string, code: string, agent: string) {
  takeCode(engine, email, code);
  // An invitation may have ended since the code was sent.
  needWelcome(engine, email);
  const accountId = accountOfEmail(engine, email);
  return openAfterSecondFactor(engine, { accountId, label: email, scopes: ALL_SCOPES, agent });
}
