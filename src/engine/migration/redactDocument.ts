import type { MigrationDocument } from './migrationDocument';
import { redactMigrationDocument } from './redaction';

/** Removes secrets from everything except the chats. */
export function redactExceptChats(document: MigrationDocument): MigrationDocument {
  const agents = document.agents.map((agent) => ({ ...agent, archive_threads: [] }));
  const redacted = redactMigrationDocument({ ...document, agents });
  for (const [at, agent] of redacted.agents.entries()) {
    agent.archive_threads = document.agents[at]?.archive_threads ?? [];
  }
  return redacted;
}
