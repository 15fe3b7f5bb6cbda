import { Refusal } from '../../base/http/refusal';
import { newId } from '../../base/ids';
import type { Workspace } from '../../context';
import { giveCode, takeCode } from '../../people/emailCodes';
import { changeAllowance } from './allowance';

/** Some of the many services whose addresses are thrown away after use. */
const disposable = ['mailinator.com', 'guerrillamail.com', '10minutemail.com', 'yopmail.com'];

/** Sends a code with which the allowance grows. */
export async function startRaising(w: Workspace, email: string) {
  if (disposable.includes(email.slice(email.lastIndexOf('@') + 1).toLowerCase())) {
    throw new Refusal(400, 'disposable_email', 'This address is thrown away after use.', 'email');
  }
  const flowId = newId();
  return { flowId, expiresAt: await giveCode(w, flowId, email) };
}

/** The messages that were written before count; the days and the money begin anew. */
export function raiseAllowance(w: Workspace, flowId: string, code: string): void {
  takeCode(w, flowId, code);
  changeAllowance(w, { isSignedIn: true, usedToday: 0, costUsd: 0 });
}
