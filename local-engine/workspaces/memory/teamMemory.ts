import { ApiError, notFound } from '../../base/http/apiError';
import type { Input } from '../../base/http/input';
import { newId } from '../../base/ids';
import type { Workspace } from '../../context';

export const teamKinds = ['person', 'place', 'decision', 'term'] as const;

/** A fact that all bots of the workspace know. */
export interface TeamFact {
  kind: (typeof teamKinds)[number];
  name: string;
  detail: string;
}

export const readTeamFact = (input: Input): TeamFact => ({
  kind: input.oneOf('kind', teamKinds),
  name: input.text('name', { max: 120 }).trim(),
  detail: input.text('detail', { max: 2000 }).trim(),
});

type Status = 'accepted' | 'proposed' | 'deleted';

export interface TeamEntry extends TeamFact {
  id: string;
  status: Status;
  revision: number;
  updatedAt: number;
}

/** Proposals that wait for the user come first. */
export const listTeamMemory = (w: Workspace): TeamEntry[] =>
  w.db.all<TeamEntry>(
    `SELECT id, kind, name, detail, status, revision, updatedAt FROM teamMemory
      WHERE accountId = ? AND status <> 'deleted'
      ORDER BY status = 'proposed' DESC, name COLLATE NOCASE, updatedAt`,
    w.accountId,
  );

/** Bots only add proposals. Other bots do not see a proposal until the user accepts it. */
export function addTeamEntry(
  w: Workspace,
  { kind, name, detail }: TeamFact,
  status: 'accepted' | 'proposed',
): string {
  const id = newId();
  w.db.run(
    `INSERT INTO teamMemory (id, accountId, kind, name, detail, status, revision, updatedAt)
      VALUES (?, ?, ?, ?, ?, ?, 1, ?)`,
    ...[id, w.accountId, kind, name, detail, status, w.clock.now()],
  );
  return id;
}

/** Throws if the entry has changed since the client read it. */
export function changeTeamEntry(
  w: Workspace,
  { id, revision }: Pick<TeamEntry, 'id' | 'revision'>,
  change: Partial<TeamFact & { status: Status }>,
): void {
  const entry = listTeamMemory(w).find((one) => one.id === id);
  if (!entry) throw notFound('note');
  if (entry.revision !== revision) {
    throw new ApiError(409, 'note_changed', 'This note has changed since it was read.');
  }
  const { kind, name, detail, status } = { ...entry, ...change };
  w.db.run(
    `UPDATE teamMemory SET kind = ?, name = ?, detail = ?, status = ?, revision = revision + 1,
      updatedAt = ? WHERE id = ?`,
    ...[kind, name, detail, status, w.clock.now(), id],
  );
}

/** Accepts or deletes a proposal. An entry that is already decided stays as it is. */
export function decideProposal(w: Workspace, id: string, status: 'accepted' | 'deleted'): void {
  const entry = listTeamMemory(w).find((one) => one.id === id);
  if (entry?.status === 'proposed') changeTeamEntry(w, entry, { status });
}
