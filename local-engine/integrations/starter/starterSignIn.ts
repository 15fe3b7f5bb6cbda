import { ApiError } from '../../base/http/apiError';
import { newId } from '../../base/ids';
import type { Workspace } from '../../context';
import { consumeCode, sendCode } from '../../people/emailCodes';
import { changeAllowance } from './allowance';

/**
 * Domains of well-known services for disposable e-mail addresses. Such an address could be used
 * to get free messages again and again.
 */
const disposableDomains = [
  'mailinator.com',
  'guerrillamail.com',
  '10minutemail.com',
  'yopmail.com',
];

/** Sends a code by email. Signing in with it raises the allowance. */
export async function startStarterSignIn(w: Workspace, email: string) {
  if (disposableDomains.includes(email.slice(email.lastIndexOf('@') + 1).toLowerCase())) {
    throw new ApiError(400, 'disposable_email', 'This address is thrown away after use.', 'email');
  }
  const flowId = newId();
  return { flowId, expiresAt: await sendCode(w, flowId, email) };
}

/** Earlier messages still count toward the total. The daily limit and the cost start again. */
export function completeStarterSignIn(w: Workspace, flowId: string, code: string): void {
  consumeCode(w, flowId, code);
  changeAllowance(w, { isSignedIn: true, usedToday: 0, costUsd: 0 });
}
