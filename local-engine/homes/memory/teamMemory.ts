import { notFound, Refusal } from '../../base/http/refusal';
import { newId } from '../../base/ids';
import type { Workspace } from '../../context';

export const teamKinds = ['person', 'place', 'decision', 'term'] as const;

/** Something that all bots of the workspace know. */
export interface TeamFact {
  kind: (typeof teamKinds)[number];
  name: string;
  detail: string;
}

type Status = 'accepted' | 'proposed' | 'deleted';

export interface TeamEntry extends TeamFact {
  id: string;
  status: Status;
  revision: number;
  updatedAt: number;
}

/** What waits for the user stands first. */
export const listTeamMemory = (w: Workspace): TeamEntry[] =>
  w.db.all<TeamEntry>(
    `SELECT id, kind, name, detail, status, revision, updatedAt FROM teamMemory
      WHERE accountId = ? AND status <> 'deleted'
      ORDER BY status = 'proposed' DESC, name COLLATE NOCASE, updatedAt`,
    w.accountId,
  );

/** Bots only propose; nothing that they write reaches the others before the user accepts it. */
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

/** Changes an entry that is still as the writer has seen it. */
export function changeTeamEntry(
  w: Workspace,
  { id, revision }: Pick<TeamEntry, 'id' | 'revision'>,
  change: Partial<TeamFact & { status: Status }>,
): void {
  const entry = listTeamMemory(w).find((one) => one.id === id);
  if (!entry) throw notFound('note');
  if (entry.revision !== revision) {
    throw new Refusal(409, 'note_changed', 'This note has changed since it was read.');
  }
  const { kind, name, detail, status } = { ...entry, ...change };
  w.db.run(
    `UPDATE teamMemory SET kind = ?, name = ?, detail = ?, status = ?, revision = revision + 1,
      updatedAt = ? WHERE id = ?`,
    ...[kind, name, detail, status, w.clock.now(), id],
  );
}

/** What the user has said to a proposal. One that is decided already stays as it is. */
export function decideProposal(w: Workspace, id: string, status: 'accepted' | 'deleted'): void {
  const entry = listTeamMemory(w).find((one) => one.id === id);
  if (entry?.status === 'proposed') changeTeamEntry(w, entry, { status });
}
