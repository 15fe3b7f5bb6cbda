import type { Engine } from '../context';
import { accountOfEmail } from './accounts';
import { giveCode, takeCode } from './emailCodes';
import { ALL_SCOPES, openSession } from './sessions';

export function sendSignInCode(engine: Engine, email: string): void {
  giveCode(engine, email, email);
}

export function signInByCode(engine: Engine, email: string, code: string, agent: string) {
  takeCode(engine, email, code);
  const accountId = accountOfEmail(engine, email);
  return openSession(engine, { accountId, label: email, scopes: ALL_SCOPES, agent });
}
