import type { MigrationDocument } from './migrationDocument';
import {
  createRedactionCounter,
  mergeRedactionReports,
  redactImportSecrets,
  redactMigrationDocument,
} from './redaction';

/** Removes secrets from everything except the chats. */
export function redactExceptChats(document: MigrationDocument): MigrationDocument {
  const agents = document.agents.map((agent) => ({ ...agent, archive_threads: [] }));
  const redacted = redactMigrationDocument({ ...document, agents });
  for (const [at, agent] of redacted.agents.entries()) {
    agent.archive_threads = document.agents[at]?.archive_threads ?? [];
  }
  return redacted;
}

/**
 * Removes secrets from a whole document. The chats are replaced one by one, because a second copy
 * of all chats may not fit into memory.
 */
export function redactDocument(document: MigrationDocument): MigrationDocument {
  const redacted = redactExceptChats(document);
  const counter = createRedactionCounter();
  for (const { archive_threads: threads } of redacted.agents) {
    for (const [at, thread] of threads.entries()) {
      threads[at] = redactImportSecrets(thread, 'history', counter);
    }
  }
  const redaction_report = mergeRedactionReports(redacted.redaction_report, counter.report());
  return { ...redacted, redaction_report };
}
