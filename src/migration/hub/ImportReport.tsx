/*
 * Renders the result page of an import by comparing what the export contained with what the commit
 * created. The bots are matched to their agents once, and that map gives both the agents without a
 * bot and the list of next steps. Counts from the engine, when present, replace the estimates
 * based on the document. The same losses that fill the list of missing things also decide whether
 * the redaction banner may call the import complete. The panels for apps and teams follow at the
 * end.
 */
import { CircleCheck } from 'lucide-react';
import { addUpContents, type ImportContents } from '../../engine/migration/importContents';
import {
  type CategoryCoverage,
  MIGRATION_CATEGORIES,
} from '../../engine/migration/migrationDocument';
import { botsForAgents, hasTeamGraph, type TeamGraph } from '../../engine/migration/teamGraph';
import { useI18n } from '../../i18n/I18nProvider';
import { uiLocale } from '../../i18n/translate';
import type {
  ImportCommitResult,
  ImportSession,
  ReviewAgent,
  ReviewDocument,
} from '../service/types';
import { ContentsList, describeLeftContents } from './ContentsList';
import { CATEGORY_LABELS } from './CoverageStrip';
import { isCompleteExport, isIncomplete } from './coverageDisplay';
import { ImportConnectorsPanel } from './ImportConnectorsPanel';
import { ImportedAgents } from './ImportedAgents';
import { ImportTeamPanel } from './ImportTeamPanel';
import { MigrationSyncButton } from './MigrationSyncButton';
import { RedactionBanner } from './RedactionBanner';
import type { Hub } from './useHub';
import './ImportReport.css';

/**
 * Input for the list of losses. Each field is a separate source of reasons, and the section
 * disappears when none of them yields a line.
 */
interface NotImportedProps {
  coverage: ReviewDocument['coverage'];
  /** What the bots have received, if the engine counts it. */
  contents?: ImportContents;
  /** Agents for which no bot was created. */
  agents: ReviewAgent[];
  /** Number of chat messages that could not be stored. */
  lostMessages: number;
}

/** Lists what was not imported, with the reasons. */
function NotImported({ coverage, contents, agents, lostMessages }: NotImportedProps) {
  const { t } = useI18n();
  // Walks the fixed category list, not the keys of the coverage, so the order of the reasons stays
  // the same for each import.
  const reasons = MIGRATION_CATEGORIES.flatMap((category) => {
    const entry: CategoryCoverage | undefined = coverage.categories[category];
    // Once the engine reports contents, attachments are described by those counts. Their coverage
    // notes are left out so that they aren't reported twice.
    const isCounted = contents && category === 'attachments';
    if (!entry || !isIncomplete(entry) || isCounted) return [];
    const missingReasons = coverage.missing_reasons.filter(
      (reason) => reason.category === category,
    );
    // Joins the category's own note with the messages recorded for it. An incomplete category with
    // neither of them adds no line.
    const notes = [entry.note ?? '', ...missingReasons.map(({ message }) => message)].filter(
      Boolean,
    );
    return notes.map((note) => `${t(CATEGORY_LABELS[category])}: ${note}`);
  });
  // Each `unshift` puts its reasons in front of the earlier ones. The final order is therefore
  // lost chat history, agents without a bot, contents left behind, then the coverage notes.
  if (contents) reasons.unshift(...describeLeftContents(contents));
  if (agents.length > 0) {
    const value0 = agents.map(({ name }) => name).join(', ');
    reasons.unshift(t('Не созданы: {value0}. Возможно, для них нет места.', { value0 }));
  }
  if (lostMessages > 0) {
    const value0 = lostMessages.toLocaleString(uiLocale());
    reasons.unshift(
      t(
        'История чатов не перенесена (сообщений: {value0}): здесь её негде хранить. Сохрани файл экспорта.',
        { value0 },
      ),
    );
  }
  // Equal lines are merged below, because the text of a reason also serves as its React key.
  if (reasons.length === 0) return null;
  return (
    <section className="seq82-left">
      <h3>{t('Что не перенеслось')}</h3>
      <ul>
        {[...new Set(reasons)].map((reason) => (
          <li key={reason}>{reason}</li>
        ))}
      </ul>
    </section>
  );
}

/**
 * Limits only the names in the heading. With 6 bots the count says 6 and four names follow.
 */
const MAX_NAMES = 4;

interface ImportReportProps {
  hub: Hub;
  session: ImportSession;
  result: ImportCommitResult;
  onSendToCloud: (agentId: string) => void;
  onClose: () => void;
}

/** The result of an import: the created bots, what is missing, and the next steps. */
export function ImportReport({ hub, session, result, onSendToCloud, onClose }: ImportReportProps) {
  const { t } = useI18n();
  const { document } = session;
  const { bots, archive, via, isHistoryKept } = result;
  // Chat history counts as lost only if the import ran in the browser and the result says that it
  // wasn't kept. The archive line is then hidden, and its message count moves to the list of
  // losses.
  const isLost = via === 'browser' && !isHistoryKept;
  const names = bots.slice(0, MAX_NAMES).map(({ name }) => name);
  // Keyed by the source id of the agent, so agents are never matched by name here. An agent
  // missing from this map is reported as not created.
  const botsByAgent = botsForAgents(document.agents, bots);
  const skippedAgents = document.agents.filter((agent) => !botsByAgent.has(agent.source_agent_id));
  // The cast is only a promise to the compiler. `hasTeamGraph` checks the value before the team
  // panel receives it.
  const graph = document.team_graph as TeamGraph | undefined;
  // The result holds one entry per bot, in the order of `bots`; the entry at index 2 belongs to
  // the third bot. This sum serves the page as a whole, while the agent list gets the entries one
  // by one. It stays undefined when the engine doesn't count.
  const contents = result.contents && addUpContents(result.contents);
  // One loss is enough to make this false: an incomplete export, an agent without a bot, lost
  // history or contents left behind. Missing counts are no loss, so they don't block it.
  const isComplete =
    isCompleteExport(document) &&
    skippedAgents.length === 0 &&
    !isLost &&
    (!contents || describeLeftContents(contents).length === 0);
  return (
    <>
      <header className="seq82-done">
        <CircleCheck aria-hidden="true" />
        <div>
          <h2>{t('mig.done_title')}</h2>
          <p>
            {[t('mig.done_agents', { value0: bots.length }), names.join(', ')]
              .filter(Boolean)
              .join(' · ')}
          </p>
          <p>
            {t('mig.done_memory', {
              value0: result.passport_saved,
              // The review also switches off what the bots have received before.
              value1: contents
                ? (contents.memories.left.switched_off ?? 0)
                : result.passport_skipped,
            })}
          </p>
          {!isLost && (
            <p>
              {t('mig.done_archive', {
                value0: archive.total_in_archive.toLocaleString(uiLocale()),
              })}
            </p>
          )}
          {isHistoryKept && archive.total_in_archive > 0 && <p>{t('mig.done_local')}</p>}
        </div>
      </header>
      {contents && <ContentsList contents={contents} />}
      <NotImported
        coverage={document.coverage}
        contents={contents}
        agents={skippedAgents}
        lostMessages={isLost ? archive.total_in_archive : 0}
      />
      <RedactionBanner report={result.redaction_report} isComplete={isComplete} compact />
      <MigrationSyncButton onSync={hub.sync} />
      <ImportedAgents
        agents={document.agents}
        bots={botsByAgent}
        contents={new Map(result.contents?.map((one, index) => [bots[index], one]))}
        on={hub.on}
        onSendToCloud={onSendToCloud}
        onClose={onClose}
      />
      <ImportConnectorsPanel doc={document} />
      {hasTeamGraph(graph) && (
        <ImportTeamPanel
          graph={graph}
          agents={document.agents}
          bots={bots}
          scope={hub.scope}
          migrationId={document.migration_id}
        />
      )}
    </>
  );
}
