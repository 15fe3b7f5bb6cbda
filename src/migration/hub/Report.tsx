/*
 * Shows the outcome of a finished import by comparing the document of the session with the result
 * of the commit. The bots are matched to the agents they came from, and agents without a match go
 * to LeftOut together with messages that were not kept. The matched pairs go to MovedAgents, where
 * the user can continue with single agents. The panels for syncing, connectors and teams follow,
 * the last one if there is a team graph.
 */
import { CircleCheck } from 'lucide-react';
import { botsForAgents, hasTeamGraph, type TeamGraph } from '../../engine/migration/teamGraph';
import { useI18n } from '../../i18n/I18nProvider';
import { uiLocale } from '../../i18n/translate';
import type { ImportCommitResult, ImportSession } from '../service/types';
import { ImportConnectorsPanel } from './ConnectorsPanel';
import { comesWhole } from './coverageDisplay';
import { LeftOut } from './LeftOut';
import { MovedAgents } from './MovedAgents';
import { RedactionBanner } from './RedactionBanner';
import { MigrationSyncButton } from './SyncButton';
import { ImportTeamPanel } from './TeamPanel';
import type { Hub } from './useHub';
import './Report.css';

/**
 * Limits just the names: with six bots the header still counts six but lists four.
 */
const MOST_NAMES = 4;

interface ReportProps {
  hub: Hub;
  session: ImportSession;
  result: ImportCommitResult;
  onSendToCloud: (agentId: string) => void;
  onClose: () => void;
}

/** What has come over, what has not, and what can be done next. */
export function Report({ hub, session, result, onSendToCloud, onClose }: ReportProps) {
  const { t } = useI18n();
  const { document } = session;
  const { bots, archive, via, isHistoryKept } = result;
  // An import through the browser that did not keep the history has lost its messages. The header
  // then leaves out the archive line, and the same total is passed to LeftOut as lost messages
  // instead.
  const isLost = via === 'browser' && !isHistoryKept;
  const names = bots.slice(0, MOST_NAMES).map(({ name }) => name);
  const pairs = botsForAgents(document.agents, bots);
  // The pairs are looked up by source_agent_id, so an agent counts as absent when no bot was
  // matched to it, whatever its name is.
  const absent = document.agents.filter((agent) => !pairs.has(agent.source_agent_id));
  // The cast does not check anything at run time. The graph may be undefined, so hasTeamGraph has
  // to accept it before the team panel is rendered.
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
      <LeftOut
        coverage={document.coverage}
        agents={absent}
        lostMessages={isLost ? archive.total_in_archive : 0}
      />
      <RedactionBanner
        report={result.redaction_report}
        isWhole={comesWhole(document) && absent.length === 0 && !isLost}
        compact
      />
      <MigrationSyncButton onSync={hub.sync} />
      <MovedAgents
        agents={document.agents}
        bots={pairs}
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
