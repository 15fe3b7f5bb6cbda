import type { MigrationDocument } from './migrationDocument';
import { createRedactionCounter, mergeRedactionReports, redactImportSecrets } from './redaction';

/**
 * Removes secrets from everything except the chats. Pauses after each agent and each of its memory
 * cards.
 */
export function* redactInSteps({
  agents,
  redaction_report,
  ...rest
}: MigrationDocument): Generator<void, MigrationDocument> {
  const secrets = createRedactionCounter();
  const redact = <Value>(value: Value): Value => redactImportSecrets(value, 'history', secrets);
  const head = redact(rest);
  const redactedAgents: MigrationDocument['agents'] = [];
  for (const { archive_threads, passport, ...agent } of agents) {
    const cards: typeof passport.cards = [];
    for (const card of passport.cards) {
      cards.push(redact(card));
      yield;
    }
    redactedAgents.push({
      ...redact(agent),
      passport: { ...redact({ ...passport, cards: [] }), cards },
      archive_threads,
    });
    yield;
  }
  const report = mergeRedactionReports(redaction_report, secrets.report());
  return { ...head, redaction_report: report, agents: redactedAgents };
}

export function redactExceptChats(document: MigrationDocument): MigrationDocument {
  const steps = redactInSteps(document);
  for (;;) {
    const { done, value } = steps.next();
    if (done) return value;
  }
}
