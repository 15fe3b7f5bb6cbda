/*
 * Renders the review of a parsed import document: what was redacted, how many agents were found,
 * how well each category is covered, and the cards to switch on or off. It holds no state, so the
 * card switches pass straight through to the parent.
 */
import type { ImportPlatform } from '../../engine/migration/migrationDocument';
import { useI18n } from '../../i18n/I18nProvider';
import type { ImportSession } from '../service/types';
import { MigrationCoverageStrip } from './CoverageStrip';
import type { CardSwitches } from './cardSwitches';
import { isCompleteExport } from './coverageDisplay';
import { PassportCardList } from './PassportCards';
import { findPlatform } from './platforms';
import { RedactionBanner } from './RedactionBanner';

interface ExportReviewProps {
  session: Pick<ImportSession, 'document'>;
  /** The platform that the user selected. */
  platform: ImportPlatform;
  /**
   * Owned by the parent, so the choice outlives this component when the user moves to another
   * step.
   */
  on: CardSwitches;
  setOn: (on: CardSwitches) => void;
}

/** Shows the content of an export before it is imported. */
export function ExportReview({ session: { document }, platform, on, setOn }: ExportReviewProps) {
  const { t } = useI18n();
  const { source, agents } = document;
  // Only a ZIP archive can trigger the note about a detected platform. With any other channel, a
  // difference from the user's selection is ignored.
  const isOtherPlatform = source.channel === 'zip_archive' && source.platform !== platform;
  // Holds a translation key, not finished text. An unknown platform falls back to a general key.
  const detectedTitle = findPlatform(source.platform)?.title ?? 'mig.p_other';
  return (
    <>
      <RedactionBanner report={document.redaction_report} isComplete={isCompleteExport(document)} />
      <h2>
        {t('mig.review_title')} · {t('mig.agents_found', { value0: agents.length })}
      </h2>
      {isOtherPlatform && (
        <p className="seq82-note">{t('mig.w2_detected', { value0: t(detectedTitle) })}</p>
      )}
      <MigrationCoverageStrip doc={document} />
      <PassportCardList agents={agents} on={on} setOn={setOn} />
    </>
  );
}
