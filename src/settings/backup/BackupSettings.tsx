/*
 * Joins the export and restore halves in one card. Both receive the same password and the same
 * action, so a request running in one half disables the request buttons of the other, and a single
 * place below them shows the outcome. A finished restore clears the password.
 */
import { useState } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { FormError } from '../../shell/kit/FormError';
import { Pill } from '../../shell/kit/Pill';
import { reveal } from '../../shell/kit/reveal';
import { useAction } from '../../shell/kit/useAction';
import { CreateBackup } from './CreateBackup';
import { RestoreBackup } from './RestoreBackup';
import '../layout/settings.css';

/**
 * The hint in CreateBackup spells out 12 in its text, so the two must change together.
 */
const MIN_PASSWORD_LENGTH = 12;
export const BACKUP_SECTION_ID = 'settings-backup';

/** Creates and restores encrypted backups of the whole workspace. */
export function BackupSettings() {
  const { t } = useI18n();
  const action = useAction();
  const [password, setPassword] = useState('');
  const part = { action, password, isLongEnough: password.length >= MIN_PASSWORD_LENGTH };
  // The tabIndex of -1 lets code focus the section by its id without adding it to the Tab order.
  return (
    <section id={BACKUP_SECTION_ID} className="settings-card" tabIndex={-1} data-backup-settings="">
      <header className="settings-card__head">
        <span className="eyebrow">{t('Резервная копия')}</span>
        <h3>{t('Полная резервная копия Tolva')}</h3>
        <Pill>{t('Явное подтверждение')}</Pill>
      </header>
      <CreateBackup {...part} onPassword={setPassword} />
      <hr />
      <RestoreBackup {...part} onRestored={() => setPassword('')} />
      {action.error && <FormError>{action.error}</FormError>}
      {action.done && (
        <p ref={reveal} role="status">
          {action.done}
        </p>
      )}
    </section>
  );
}
