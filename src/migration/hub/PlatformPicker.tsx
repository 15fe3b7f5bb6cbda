/*
 * Shows the platforms an export can come from as a grid of buttons built from MIGRATION_PLATFORMS,
 * with the earlier imports in a list below. A click hands the platform's id to the parent through
 * onPick. The component keeps no state of its own, so the parent decides what happens after the
 * choice.
 */
import type { ImportRecord } from '../../engine/migration/ledger';
import type { ImportPlatform } from '../../engine/migration/migrationDocument';
import { useI18n } from '../../i18n/I18nProvider';
import { uiLocale } from '../../i18n/translate';
import { Pill } from '../../shell/kit/Pill';
import { MIGRATION_PLATFORMS } from './platforms';
import './PlatformPicker.css';

/**
 * The list is cut from the front, so the order of the records decides which ones appear: of nine
 * records, the first six are shown.
 */
const MAX_RECORDS = 6;

interface MigrationPlatformPickerProps {
  /** The earlier imports of the account, which are listed below the platforms. */
  records: ImportRecord[];
  onPick: (platform: ImportPlatform) => void;
}

/**
 * Just the first button carries data-r20a-autofocus, because undefined makes React leave the
 * attribute out while an empty string keeps it. Without records the lower block disappears
 * together with its heading.
 */
export function MigrationPlatformPicker({ records, onPick }: MigrationPlatformPickerProps) {
  const { t } = useI18n();
  return (
    <section className="seq82-pick">
      <h2>{t('mig.pick_title')}</h2>
      <div className="seq82-pick__grid">
        {MIGRATION_PLATFORMS.map(({ id, title, subtitle, badge, isFeatured, Icon }, index) => (
          <button
            key={id}
            type="button"
            className={isFeatured ? 'seq82-card seq82-card--hero' : 'seq82-card'}
            data-seq82-platform={id}
            data-r20a-autofocus={index === 0 ? '' : undefined}
            onClick={() => onPick(id)}
          >
            <Icon aria-hidden="true" />
            <strong>{t(title)}</strong>
            <span>{t(subtitle)}</span>
            {badge && <Pill>{t(badge)}</Pill>}
          </button>
        ))}
      </div>
      {records.length > 0 && (
        <div className="seq82-pick__known">
          <h3>{t('mig.already')}</h3>
          <ul>
            {records
              .slice(0, MAX_RECORDS)
              .map(({ record_id, bot_name, messages_in_archive: count }) => (
                <li key={record_id}>
                  {t('mig.already_row', {
                    value0: bot_name,
                    value1: count.toLocaleString(uiLocale()),
                  })}
                </li>
              ))}
          </ul>
        </div>
      )}
    </section>
  );
}
