import { CircleCheck } from 'lucide-react';
import { type TeamGraph, teamNoteName } from '../../engine/migration/teamGraph';
import { useI18n } from '../../i18n/I18nProvider';
import { uiLocale } from '../../i18n/translate';
import { Button } from '../../shell/kit/Button';
import { Row } from '../../shell/kit/Row';
import { Chip } from '../hub/Chip';
import { ImportConnectorsPanel } from '../hub/ConnectorsPanel';
import { comesWhole } from '../hub/coverageDisplay';
import { RedactionBanner } from '../hub/RedactionBanner';
import type { ReviewDocument } from '../service/types';
import { ShadowCutoverPanel } from './CutoverPanel';
import type { Move } from './useMove';
import '../hub/Report.css';

const MOST_NAMES = 4;

/** Those whom the moved bots work with and who are still in Kova. */
function teammatesLeft({
  document,
  snapshot,
}: Pick<Move, 'snapshot'> & { document: ReviewDocument }) {
  const links = (document.team_graph as TeamGraph | undefined)?.unresolved_links ?? [];
  return [...new Map(links.map((link) => [link.missing_source_id, link])).values()].map(
    ({ missing_source_id: id, note }) => {
      const known = snapshot?.found.bots.find((bot) => bot.id === id);
      const name = (known?.name ?? (teamNoteName(note).trim() || id)).slice(0, 80);
      return { id, name, isKnown: known !== undefined };
    },
  );
}

interface MoveReportProps {
  move: Move;
  document: ReviewDocument;
}

/** What has moved, and how the bots begin to work here. */
export function MoveReport({ move, document }: MoveReportProps) {
  const { t } = useI18n();
  const { applied, left, snapshot, running } = move;
  const sum = (count: (one: (typeof applied)[number]['result']) => number) =>
    applied.reduce((all, { result }) => all + count(result), 0);
  const unreadable = sum(({ unreadable_chats }) => unreadable_chats);
  const names = applied.slice(0, MOST_NAMES).map(({ bot }) => bot.name);
  const teammates = teammatesLeft({ document, snapshot });
  return (
    <>
      <header className="seq82-done">
        <CircleCheck aria-hidden="true" />
        <div>
          <h2>{t('mig.done_title')}</h2>
          <p>{[t('mig.done_agents', { value0: applied.length }), names.join(', ')].join(' · ')}</p>
          <p>
            {t('mig.done_memory', {
              value0: sum(({ passport_saved }) => passport_saved),
              value1: move.skippedCards,
            })}
          </p>
          <p>
            {t('mig.done_archive', {
              value0: sum(({ archive }) => archive.total_in_archive).toLocaleString(uiLocale()),
            })}
          </p>
        </div>
      </header>
      {unreadable > 0 && (
        <p role="status">
          {t(
            'Не удалось прочитать чатов: {value0}. Их файлы в Кове повреждены или слишком велики.',
            {
              value0: unreadable,
            },
          )}
        </p>
      )}
      {left.length > 0 && running === null && (
        <p role="alert">{t('mig.kv_partial', { value0: applied.length, value1: left.length })}</p>
      )}
      <RedactionBanner
        report={document.redaction_report}
        isWhole={comesWhole(document) && left.length === 0 && unreadable === 0}
        compact
      />
      {applied.map(({ agent, bot, result }) => (
        <ShadowCutoverPanel
          key={bot.id}
          botId={bot.id}
          botName={bot.name}
          sourceBotId={agent.source_agent_id}
          sourceDir={snapshot?.sourceDir}
          shadow={result.shadow_cutover}
          pausedCount={agent.routines.filter((one) => one.trigger_kind === 'schedule').length}
        />
      ))}
      {teammates.length > 0 && (
        <section className="seq83-panel">
          <h3>{t('mig.kv_links_title')}</h3>
          <ul className="rows">
            {teammates.map(({ id, name, isKnown }) => (
              <Row
                key={id}
                as="li"
                title={<Chip>{name}</Chip>}
                actions={
                  isKnown && (
                    <Button
                      size="sm"
                      disabled={running !== null}
                      onClick={() => move.moveTeammate(id)}
                    >
                      {t('mig.kv_links_move')}
                    </Button>
                  )
                }
              />
            ))}
          </ul>
        </section>
      )}
      <ImportConnectorsPanel doc={document} />
    </>
  );
}
