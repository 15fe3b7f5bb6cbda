/*
 * Renders a short invitation with a button that opens the migration hub. The arrow function keeps
 * the click event from reaching `openMigrationHub` as an argument.
 */
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { openMigrationHub } from './openMigrationHub';
import './HubEntry.css';

export function HubEntry() {
  const { t } = useI18n();
  return (
    <div className="seq82-entry">
      <div>
        <h3>{t('mig.open')}</h3>
        <p>{t('mig.open_hint')}</p>
      </div>
      <Button variant="primary" aria-haspopup="dialog" onClick={() => openMigrationHub()}>
        {t('mig.open')}
      </Button>
    </div>
  );
}
