import { CircleCheck } from 'lucide-react';
import { botsForAgents, hasTeamGraph, type TeamGraph } from '../../engine/migration/teamGraph';
import { useI18n } from '../../i18n/I18nProvider';
import { uiLocale } from '../../i18n/translate';
import type { ImportCommitResult, ImportSession } from '../service/types';
import { isCompleteExport } from './coverageDisplay';
import { ImportConnectorsPanel } from './ImportConnectorsPanel';
import { ImportedAgents } from './ImportedAgents';
import { ImportTeamPanel } from './ImportTeamPanel';
import { MigrationSyncButton } from './MigrationSyncButton';
import { NotImported } from './NotImported';
import { RedactionBanner } from './RedactionBanner';
import type { Hub } from './useHub';
import './ImportReport.css';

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
  const isLost = via === 'browser' && !isHistoryKept;
  const names = bots.slice(0, MAX_NAMES).map(({ name }) => name);
  const botsByAgent = botsForAgents(document.agents, bots);
  const skippedAgents = document.agents.filter((agent) => !botsByAgent.has(agent.source_agent_id));
  const graph = document.team_graph as TeamGraph | undefined;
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
              value1: result.passport_skipped,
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
      <NotImported
        coverage={document.coverage}
        agents={skippedAgents}
        lostMessages={isLost ? archive.total_in_archive : 0}
      />
      <RedactionBanner
        report={result.redaction_report}
        isComplete={isCompleteExport(document) && skippedAgents.length === 0 && !isLost}
        compact
      />
      <MigrationSyncButton onSync={hub.sync} />
      <ImportedAgents
        agents={document.agents}
        bots={botsByAgent}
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
