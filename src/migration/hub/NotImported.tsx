/*
 * Collects one list of reasons from the coverage of the export, the agents without a bot and the
 * lost messages, and renders nothing if the list stays empty. Equal lines are merged at the end,
 * which also keeps the React keys unique.
 */
import {
  type CategoryCoverage,
  MIGRATION_CATEGORIES,
} from '../../engine/migration/migrationDocument';
import { useI18n } from '../../i18n/I18nProvider';
import { uiLocale } from '../../i18n/translate';
import type { ReviewAgent, ReviewDocument } from '../service/types';
import { CATEGORY_LABELS } from './CoverageStrip';
import { isIncomplete } from './coverageDisplay';

interface NotImportedProps {
  coverage: ReviewDocument['coverage'];
  /** Agents for which no bot was created. */
  agents: ReviewAgent[];
  /** Number of chat messages that could not be stored. */
  lostMessages: number;
}

/** Lists what was not imported, with the reasons. */
export function NotImported({ coverage, agents, lostMessages }: NotImportedProps) {
  const { t } = useI18n();
  // Follows the fixed order of the categories. A category without an entry, or one that is not
  // incomplete, is skipped together with its missing reasons.
  const reasons = MIGRATION_CATEGORIES.flatMap((category) => {
    const entry: CategoryCoverage | undefined = coverage.categories[category];
    if (!entry || !isIncomplete(entry)) return [];
    const missingReasons = coverage.missing_reasons.filter(
      (reason) => reason.category === category,
    );
    // The category's own note comes first. Empty texts are dropped, so no line ends after the
    // label.
    const notes = [entry.note ?? '', ...missingReasons.map(({ message }) => message)].filter(
      Boolean,
    );
    return notes.map((note) => `${t(CATEGORY_LABELS[category])}: ${note}`);
  });
  if (agents.length > 0) {
    const value0 = agents.map(({ name }) => name).join(', ');
    reasons.unshift(t('Не созданы: {value0}. Возможно, для них нет места.', { value0 }));
  }
  // Added to the front after the agents, so lost messages come first in the list.
  if (lostMessages > 0) {
    const value0 = lostMessages.toLocaleString(uiLocale());
    reasons.unshift(
      t(
        'История чатов не перенесена (сообщений: {value0}): здесь её негде хранить. Сохрани файл экспорта.',
        { value0 },
      ),
    );
  }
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
