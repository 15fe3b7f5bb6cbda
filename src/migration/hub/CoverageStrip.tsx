import type { MigrationCategory } from '../../engine/migration/migrationDocument';
import { useI18n } from '../../i18n/I18nProvider';
import { uiLocale } from '../../i18n/translate';
import type { ReviewDocument } from '../service/types';
import { type CoverageDisplay, displayCoverage } from './coverageDisplay';
import './CoverageStrip.css';

export const CATEGORY_LABELS: Record<MigrationCategory, string> = {
  profile: 'mig.cat_profile',
  memory: 'mig.cat_memory',
  history: 'mig.cat_history',
  attachments: 'mig.cat_attachments',
  skills: 'mig.cat_skills',
  routines: 'mig.cat_routines',
  connections: 'mig.cat_connections',
  teams: 'mig.cat_teams',
};

const displayLabels: Record<CoverageDisplay, string> = {
  complete: 'mig.cov_complete',
  partial: 'mig.cov_partial',
  zero: 'mig86.cov_zero',
  not_copied: 'mig86.cov_not_copied',
};

/** Shows how much of each category the export contains. */
export function MigrationCoverageStrip({ doc }: { doc: ReviewDocument }) {
  const { t } = useI18n();
  const { coverage } = doc;
  const categories = displayCoverage(doc).map(({ category, entry, display }) => {
    const imported = entry?.imported_count ?? 0;
    const isCounted = imported > 0 && (display === 'complete' || display === 'partial');
    const count = isCounted ? ` · ${imported.toLocaleString(uiLocale())}` : '';
    return {
      category,
      status: entry?.status ?? 'unavailable',
      display,
      note: entry?.note,
      text: t(displayLabels[display]) + count,
    };
  });
  // The same step can complete several categories.
  const steps = new Set(coverage.missing_reasons.map((reason) => reason.recommended_action));
  return (
    <section
      className="seq82-cov"
      aria-label={t('mig.coverage_title')}
      data-seq82-coverage={coverage.overall}
    >
      <header>
        <small>{t('mig.honest_label')}</small>
        <h3>{t('mig.coverage_title')}</h3>
      </header>
      <div className="seq82-cov__bar" aria-hidden="true">
        {categories.map(({ category, status }) => (
          <i key={category} className={`seq82-cov__part--${status}`} />
        ))}
      </div>
      <ul className="seq82-cov__grid">
        {categories.map(({ category, status, display, note, text }) => (
          <li
            key={category}
            className={`seq82-cov__item seq82-cov__item--${status} seq86-cov--${display}`}
            title={note}
            data-seq82-cov={category}
            data-seq82-cov-status={status}
            data-seq86-cov-display={display}
          >
            <strong>{t(CATEGORY_LABELS[category])}</strong>
            <span>{text}</span>
          </li>
        ))}
      </ul>
      {[...steps].map(
        (step) =>
          step && (
            <p key={step} className="seq82-cov__step">
              {t('mig.second_step', { value0: step })}
            </p>
          ),
      )}
    </section>
  );
}
