/*
 * Previews an export before the import: the redaction result, the number of agents, the coverage
 * by category and the memory cards with their switches. The switches belong to the parent, which
 * passes them in as on and receives changes through setOn.
 */
import type { ImportPlatform } from '../../engine/migration/migrationDocument';
import { useI18n } from '../../i18n/I18nProvider';
import type { ImportSession } from '../service/types';
import { MigrationCoverageStrip } from './CoverageStrip';
import type { CardSwitches } from './cardSwitches';
import { comesWhole } from './coverageDisplay';
import { PassportCardList } from './PassportCards';
import { findPlatform } from './platforms';
import { RedactionBanner } from './RedactionBanner';

interface ReviewProps {
  /**
   * Needs just the document, so it can be rendered before there is a complete session.
   */
  session: Pick<ImportSession, 'document'>;
  /** From where the user has said that it comes. */
  platform: ImportPlatform;
  on: CardSwitches;
  setOn: (on: CardSwitches) => void;
}

/** What an export holds, before anything of it comes over. */
export function Review({ session: { document }, platform, on, setOn }: ReviewProps) {
  const { t } = useI18n();
  const { source, agents } = document;
  // The platform found in the export is compared with the chosen one for ZIP archives alone; other
  // channels show no note on a mismatch.
  const isOther = source.channel === 'zip_archive' && source.platform !== platform;
  // A platform that findPlatform does not know is named with the general label.
  const recognised = findPlatform(source.platform)?.title ?? 'mig.p_other';
  return (
    <>
      <RedactionBanner report={document.redaction_report} isWhole={comesWhole(document)} />
      <h2>
        {t('mig.review_title')} · {t('mig.agents_found', { value0: agents.length })}
      </h2>
      {isOther && <p className="seq82-note">{t('mig.w2_detected', { value0: t(recognised) })}</p>}
      <MigrationCoverageStrip doc={document} />
      <PassportCardList agents={agents} on={on} setOn={setOn} />
    </>
  );
}
