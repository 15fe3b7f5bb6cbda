import type { MigrationDocument } from './document';
import {
  createRedactionCounter,
  mergeRedactionReports,
  redactImportSecrets,
  redactMigrationDocument,
} from './redaction';

/** Clears all but the chats of secrets. */
export function clearAround(document: MigrationDocument): MigrationDocument {
  const agents = document.agents.map((agent) => ({ ...agent, archive_threads: [] }));
  const cleared = redactMigrationDocument({ ...document, agents });
  for (const [at, agent] of cleared.agents.entries()) {
    agent.archive_threads = document.agents[at]?.archive_threads ?? [];
  }
  return cleared;
}

/** Clears a whole document of secrets. Its chats are replaced one by one: a second copy of all of
 * them may not fit into the memory. */
export function clearDocument(document: MigrationDocument): MigrationDocument {
  const cleared = clearAround(document);
  const counter = createRedactionCounter();
  for (const { archive_threads: threads } of cleared.agents) {
    for (const [at, thread] of threads.entries()) {
      threads[at] = redactImportSecrets(thread, 'history', counter);
    }
  }
  const redaction_report = mergeRedactionReports(cleared.redaction_report, counter.report());
  return { ...cleared, redaction_report };
}
