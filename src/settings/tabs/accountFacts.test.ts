/*
 * Checks what the settings show about the signed-in user: name, avatar letter, plan, access and
 * title. Two tables pair a session and an optional cloud account with the expected results.
 */
import { expect, it } from 'vitest';
import type { CloudAccountSession, Session } from '../../engine/records/types';
import { hasFullAccess } from '../../engine/session';
import { personTitle } from '../../shell/screens/personTitle';
import { cloudPlan, ownerLetter, ownerName } from './accountFacts';

const session = (label: string, scopes: string[] = []): Session => ({
  kind: 'session',
  id: 's',
  label,
  scopes,
  expiresAt: 0,
});
const cloud = (emailMasked: string | null, tier: string | null) =>
  ({ emailMasked, tier }) as CloudAccountSession;

// The masked email wins over the session label, and a null email falls back to it. The name keeps
// its spaces, but the letter skips them: " ёлка" gives "Ё". A loopback session has no name here,
// so its letter is "T".
it.each([
  [null, null, '', 'T', null, false],
  [{ kind: 'loopback', scopes: ['admin'] } as Session, null, '', 'T', null, true],
  [session(' ёлка'), null, ' ёлка', 'Ё', null, false],
  [session('Phone', ['admin']), cloud('a***@b.example', 'pro'), 'a***@b.example', 'A', 'Pro', true],
  [session('Phone', ['client']), cloud(null, null), 'Phone', 'P', null, false],
])(
  'shows the name, plan and access of the signed-in user: %j, %j',
  (session, cloudSession, name, letter, plan, isFull) => {
    const signIn = { session, cloudSession };
    expect([ownerName(signIn), ownerLetter(signIn), cloudPlan(signIn)]).toEqual([
      name,
      letter,
      plan,
    ]);
    expect(hasFullAccess(signIn)).toBe(isFull);
  },
);

// The title uses `name`, while the letter comes from the label: "Ada" with the label "phone" gives
// "P".
it.each([
  [{ ...session('phone'), name: 'Ada' } as Session, 'Ada', 'P'],
  [{ kind: 'loopback', scopes: [], name: 'Émile' } as Session, 'Émile', 'T'],
  [{ kind: 'loopback', scopes: [] } as Session, 'Tolva owner', 'T'],
  [null, 'Account', 'T'],
])(
  'shows the name of the user, or a generic title, for the session %j',
  (session, title, letter) => {
    const signIn = { session, cloudSession: null };
    expect([personTitle(signIn), ownerLetter(signIn)]).toEqual([title, letter]);
  },
);
