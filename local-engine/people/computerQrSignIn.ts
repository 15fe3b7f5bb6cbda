import { ApiError } from '../base/http/apiError';
import { hashOf, newCode, newToken, normalizeCode } from '../base/ids';
import type { Engine } from '../context';
import { canConfirmDevices } from './confirmedDevices';
import { type Caller, isSignedIn, type OpenedSession, openSession } from './sessions';

/** A computer that waits for approval by its owner's phone. */
interface Ticket {
  /**
   * The hash of the code in the QR picture. The waiting computer itself uses the id of the
   * ticket.
   */
  codeHash: string;
  agent: string;
  expiresAt: number;
  approval?: Caller & { isTrusted: boolean };
  sessionId?: string;
}

const TICKET_LIFETIME = 5 * 60_000;
/** How long the computer may repeat a request whose response was lost. */
const REPEAT_LIFETIME = 30_000;
const tickets = new Map<string, Ticket>();

export function startQrSignIn({ clock }: Engine, agent: string) {
  const now = clock.now();
  for (const [old, { expiresAt }] of tickets) if (expiresAt < now) tickets.delete(old);
  const [id, code, expiresAt] = [newToken(), newCode(4), now + TICKET_LIFETIME];
  tickets.set(id, { codeHash: hashOf(normalizeCode(code)), agent, expiresAt });
  return { id, token: code, expiresAt };
}

const createExpiredError = () =>
  new ApiError(410, 'qr_expired', 'This code has expired. Show a new one.');

/** Gives the computer at most the permissions of the device that approves it. */
export function approveQrSignIn(engine: Engine, caller: Caller, code: string): void {
  const codeHash = hashOf(normalizeCode(code));
  const ticket = [...tickets.values()].find((one) => one.codeHash === codeHash);
  if (!ticket || ticket.expiresAt < engine.clock.now()) throw createExpiredError();
  if (ticket.approval) throw new ApiError(409, 'qr_used', 'This code was already used.');
  ticket.approval = { ...caller, isTrusted: canConfirmDevices(engine, caller) };
}

/** Returns the session of the waiting computer, or null before the approval. */
export function collectQrSignIn(engine: Engine, id: string): OpenedSession | null {
  const now = engine.clock.now();
  const ticket = tickets.get(id);
  if (!ticket || ticket.expiresAt < now) throw createExpiredError();
  if (!ticket.approval) return null;
  // A ticket becomes invalid when the device that approved it, or the one that it let in, is
  // signed out.
  const { sessionId, approval: approver } = ticket;
  if (!isSignedIn(engine, sessionId ? { sessionId } : approver)) throw createExpiredError();
  if (ticket.sessionId) engine.db.run('DELETE FROM sessions WHERE id = ?', ticket.sessionId);
  else ticket.expiresAt = now + REPEAT_LIFETIME;
  const { sessionId: broughtBy, ...approval } = ticket.approval;
  const session = openSession(engine, { ...approval, broughtBy, agent: ticket.agent });
  ticket.sessionId = session.id;
  return session;
}
