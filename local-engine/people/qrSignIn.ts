import { Refusal } from '../base/http/refusal';
import { hashOf, newCode, newToken, plainCode } from '../base/ids';
import type { Engine } from '../context';
import { type Caller, isSignedIn, type OpenedSession, openSession } from './sessions';
import { isTrusted } from './trust';

/** A computer that waits for its owner's phone. */
interface Ticket {
  /** Of the code in the picture; the computer itself is known by the ticket's id alone. */
  codeHash: string;
  agent: string;
  expiresAt: number;
  approval?: Caller & { isTrusted: boolean };
  sessionId?: string;
}

const LIFETIME = 5 * 60_000;
/** How long an answer that was lost on its way can be asked for again. */
const REPEAT = 30_000;
const tickets = new Map<string, Ticket>();

export function startQrSignIn({ clock }: Engine, agent: string) {
  const now = clock.now();
  for (const [old, { expiresAt }] of tickets) if (expiresAt < now) tickets.delete(old);
  const [id, code, expiresAt] = [newToken(), newCode(4), now + LIFETIME];
  tickets.set(id, { codeHash: hashOf(plainCode(code)), agent, expiresAt });
  return { id, token: code, expiresAt };
}

const expired = () => new Refusal(410, 'qr_expired', 'This code has expired. Show a new one.');

/** Lets the computer in with no more rights than the device has that approves it. */
export function approveQrSignIn(engine: Engine, caller: Caller, code: string): void {
  const codeHash = hashOf(plainCode(code));
  const ticket = [...tickets.values()].find((one) => one.codeHash === codeHash);
  if (!ticket || ticket.expiresAt < engine.clock.now()) throw expired();
  if (ticket.approval) throw new Refusal(409, 'qr_used', 'This code was already used.');
  ticket.approval = { ...caller, isTrusted: isTrusted(engine, caller) };
}

/** What the computer gets that asks: its session, or nothing yet. */
export function collectQrSignIn(engine: Engine, id: string): OpenedSession | null {
  const now = engine.clock.now();
  const ticket = tickets.get(id);
  if (!ticket || ticket.expiresAt < now) throw expired();
  if (!ticket.approval) return null;
  // A ticket ends with the device that has approved it, and with the one that came by it.
  const { sessionId = ticket.approval.sessionId } = ticket;
  if (!isSignedIn(engine, { sessionId })) throw expired();
  if (ticket.sessionId) engine.db.run('DELETE FROM sessions WHERE id = ?', ticket.sessionId);
  else ticket.expiresAt = now + REPEAT;
  const { sessionId: broughtBy, ...approval } = ticket.approval;
  const session = openSession(engine, { ...approval, broughtBy, agent: ticket.agent });
  ticket.sessionId = session.id;
  return session;
}
