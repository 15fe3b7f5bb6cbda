import type { Workspace } from '../context';
import { newCode } from '../ids';

interface SignInRow {
  userCode: string | null;
  endsAt: number;
}

/** So long somebody needs to type the code on the other page. */
const TYPING_TAKES = 8000;

/** Stands in for the sign-in by a device code: it goes on by itself and reaches no other server. */
export function describeGithub(w: Workspace) {
  const sql = 'SELECT userCode, endsAt FROM githubSignIns WHERE accountId = ?';
  const row = w.db.first<SignInRow>(sql, w.accountId);
  if (!row) return { state: 'signed-out' };
  if (row.endsAt > w.clock.now()) return { state: 'signing-in', userCode: row.userCode };
  return { state: 'signed-in', login: 'practice' };
}

function store(w: Workspace, { userCode, endsAt }: SignInRow): void {
  w.db.run(
    'INSERT OR REPLACE INTO githubSignIns (accountId, userCode, endsAt) VALUES (?, ?, ?)',
    w.accountId,
    userCode,
    endsAt,
  );
}

export const startGithub = (w: Workspace) =>
  store(w, { userCode: newCode(2), endsAt: w.clock.now() + TYPING_TAKES });

/** With a token there is nothing to wait for. The token itself is not kept. */
export const acceptGithubToken = (w: Workspace) =>
  store(w, { userCode: null, endsAt: w.clock.now() });

export const signOutOfGithub = (w: Workspace) =>
  w.db.run('DELETE FROM githubSignIns WHERE accountId = ?', w.accountId);
