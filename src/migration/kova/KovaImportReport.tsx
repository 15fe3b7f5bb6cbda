/*
 * Summarises a finished or partly finished import. The totals are added up from the results in
 * `applied`, while `remaining` decides whether the import counts as partial. Each applied bot gets
 * its own panel for moving its schedules, and teammates that the document links to but does not
 * contain are offered for a further import. All data comes from the import state and the reviewed
 * document; the report stores nothing itself.
 */
import { CircleCheck } from 'lucide-react';
import { type TeamGraph, teamNoteName } from '../../engine/migration/teamGraph';
import { useI18n } from '../../i18n/I18nProvider';
import { uiLocale } from '../../i18n/translate';
import { Button } from '../../shell/kit/Button';
import { Row } from '../../shell/kit/Row';
import { Chip } from '../hub/Chip';
import { isCompleteExport } from '../hub/coverageDisplay';
import { ImportConnectorsPanel } from '../hub/ImportConnectorsPanel';
import { RedactionBanner } from '../hub/RedactionBanner';
import type { ReviewDocument } from '../service/types';
import { ShadowCutoverPanel } from './ShadowCutoverPanel';
import type { KovaImport } from './useKovaImport';
import '../hub/ImportReport.css';

/**
 * Limits the names in the heading only. The count beside them still covers all applied bots, so
 * six bots show as 6 with four names.
 */
const MAX_NAMES = 4;

/** Returns the teammates of the imported bots that are still only in Kova. */
function findRemainingTeammates({
  document,
  snapshot,
}: Pick<KovaImport, 'snapshot'> & { document: ReviewDocument }) {
  // A document without a team graph has no links, and the teammates section is then left out.
  const links = (document.team_graph as TeamGraph | undefined)?.unresolved_links ?? [];
  // Several bots can link to the same missing teammate. Keying the map by id leaves one entry per
  // teammate, at the position of its first link but with the note of its last one. Links to x, y,
  // x give x, y. The id later serves as the React key, which requires this uniqueness.
  return [...new Map(links.map((link) => [link.missing_source_id, link])).values()].map(
    ({ missing_source_id: id, note }) => {
      const known = snapshot?.found.bots.find((bot) => bot.id === id);
      // Prefers the name from the search, then the name taken from the note, and falls back to the
      // id if that is blank. The cut to 80 characters keeps a long note from filling the row.
      const name = (known?.name ?? (teamNoteName(note).trim() || id)).slice(0, 80);
      // Only a bot that the search has found can be selected for a move, so other teammates are
      // listed without a button.
      return { id, name, isKnown: known !== undefined };
    },
  );
}

interface KovaImportReportProps {
  kovaImport: KovaImport;
  /**
   * Passed separately from `kovaImport.document`, which may be null, so that the report can rely
   * on it.
   */
  document: ReviewDocument;
}

/** The result of the import, with the steps that start the bots' schedules in Tolva. */
export function KovaImportReport({ kovaImport, document }: KovaImportReportProps) {
  const { t } = useI18n();
  const { applied, remaining, snapshot, running } = kovaImport;
  // Adds up one number over all applied bots and gives 0 when there are none. Results of 2, 0 and
  // 3 give 5.
  const sum = (count: (one: (typeof applied)[number]['result']) => number) =>
    applied.reduce((all, { result }) => all + count(result), 0);
  // Chats that could not be read trigger a notice of their own and also keep the banner from
  // calling the import complete, even if no bot remains.
  const unreadable = sum(({ unreadable_chats }) => unreadable_chats);
  const names = applied.slice(0, MAX_NAMES).map(({ bot }) => bot.name);
  const teammates = findRemainingTeammates({ document, snapshot });
  // The notice about a partial import waits until nothing runs, because bots still in progress
  // also count as remaining. The banner needs three things to report completeness: a complete
  // export, no remaining bots and no unreadable chats. The paused count of each panel includes
  // only routines triggered by a schedule.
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
              value1: kovaImport.skippedCards,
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
      {remaining.length > 0 && running === null && (
        <p role="alert">
          {t('mig.kv_partial', { value0: applied.length, value1: remaining.length })}
        </p>
      )}
      <RedactionBanner
        report={document.redaction_report}
        isComplete={isCompleteExport(document) && remaining.length === 0 && unreadable === 0}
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
                      onClick={() => kovaImport.selectTeammate(id)}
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
