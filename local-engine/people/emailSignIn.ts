import type { Engine } from '../context';
import { accountOfEmail } from './accounts';
import { giveCode, takeCode } from './emailCodes';
import { needWelcome } from './invitations';
import { ALL_SCOPES, openSession } from './sessions';

export function sendSignInCode(engine: Engine, email: string): void {
  needWelcome(engine, email);
  giveCode(engine, email, email);
}

export function signInByCode(engine: Engine, email: string, code: string, agent: string) {
  takeCode(engine, email, code);
  // An invitation may have ended since the code was sent.
  needWelcome(engine, email);
  const accountId = accountOfEmail(engine, email);
  return openSession(engine, { accountId, label: email, scopes: ALL_SCOPES, agent });
}
