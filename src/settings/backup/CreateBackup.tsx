/*
 * Takes a password, starts an export on the engine and then lets the user ask for its state and
 * download the result. Nothing polls: after the start, the state changes only when the user
 * presses the check button. The id made at the start is used for the checks, and the job last
 * received decides which text and buttons appear. All requests go through the action shared with
 * the restore half.
 */
import { useState } from 'react';
import { saveBlobDownload } from '../../chat/media/files/saveBlobDownload';
import type { RequestCore } from '../../engine/client/requestCore';
import { downloadBackup, getBackupJob, startBackup } from '../../engine/endpoints/backup';
import { EngineError } from '../../engine/errors';
import { newUuid } from '../../engine/newUuid';
import type { BackupJob } from '../../engine/records/workspaceTypes';
import { useI18n } from '../../i18n/I18nProvider';
import { translate } from '../../i18n/translate';
import { Button } from '../../shell/kit/Button';
import { Spinner } from '../../shell/kit/Spinner';
import { TextField } from '../../shell/kit/TextField';
import type { Action } from '../../shell/kit/useAction';
import { useWorkspace } from '../../shell/screens/useWorkspace';

/** Returns the state of a backup. The engine deletes backups after an hour and when it restarts. */
async function loadBackupJob(client: RequestCore, id: string): Promise<BackupJob> {
  try {
    return await getBackupJob(client, id);
  } catch (failure) {
    // Only a 404 from the engine becomes a failed job. Other failures are thrown on, so the caller
    // stores nothing and the state shown before stays.
    if (!(failure instanceof EngineError) || failure.status !== 404) throw failure;
    return {
      state: 'failed',
      error: translate('этого архива больше нет, экспортируйте снова'),
    };
  }
}

/**
 * The parent owns the password, because the restore half needs it as well; typing here only
 * reports the new value through onPassword.
 */
interface CreateBackupProps {
  action: Action;
  password: string;
  isLongEnough: boolean;
  onPassword: (password: string) => void;
}

/** Exports the whole workspace as an encrypted file. */
export function CreateBackup({ action, password, isLongEnough, onPassword }: CreateBackupProps) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const { running, run } = action;
  // Running holds the name of the current operation or null. It also covers the operations of
  // RestoreBackup, so names must differ between the two components, or both would show a spinner.
  const isBusy = running !== null;
  // Users can show the password, because a typing error would make the archive unreadable.
  const [isReadable, setReadable] = useState(false);
  // Stays null until an export has been accepted, which keeps the check button hidden.
  const [jobId, setJobId] = useState<string | null>(null);
  const [job, setJob] = useState<BackupJob | null>(null);

  const start = () => {
    // Written by the work and read by the message function once the work is done. An engine that
    // answers with a ready job at once therefore gets the message about an updated state, not the
    // one about a started export.
    let isRunning = true;
    run(
      'start',
      async () => {
        // Each press makes a new id. It is stored only after the engine has answered, so a failed
        // start leaves the previous archive and its buttons in place.
        const id = newUuid();
        const started = await startBackup(engine.api, id, password);
        isRunning = started.state === 'running';
        setJobId(id);
        setJob(started);
      },
      () =>
        isRunning
          ? t('Экспорт начат. Готовность проверяется отдельной кнопкой.')
          : t('Состояние архива обновлено.'),
    );
  };
  const check = (id: string) =>
    run(
      'check',
      async () => setJob(await loadBackupJob(engine.api, id)),
      t('Состояние архива обновлено.'),
    );
  const download = ({ id, filename }: BackupJob) =>
    run(
      'download',
      async () => {
        if (!id) return;
        saveBlobDownload(await downloadBackup(engine.api, id), filename);
      },
      t('Архив передан браузеру для сохранения.'),
    );

  // Every state other than running and ready reads as an error. A missing or empty reason becomes
  // "unknown".
  const stateText = ({ state, error: reason }: BackupJob) => {
    if (state === 'running') return t('создаётся');
    if (state === 'ready') return t('готов');
    return t('ошибка: {value0}', { value0: reason || t('неизвестно') });
  };
  return (
    <>
      <TextField
        type={isReadable ? 'text' : 'password'}
        autoComplete="new-password"
        spellCheck={false}
        label={t('Пароль архива')}
        placeholder={t('Придумайте новый, не от аккаунта')}
        hint={t('Не меньше 12 символов')}
        value={password}
        onChange={(event) => onPassword(event.target.value)}
      />
      <div className="settings-card__actions">
        <Button variant="primary" disabled={isBusy || !isLongEnough} onClick={start}>
          {running === 'start' && <Spinner />}
          {t('Экспортировать всё')}
        </Button>
        <Button variant="ghost" disabled={!password} onClick={() => setReadable(!isReadable)}>
          {isReadable ? t('Скрыть пароль') : t('Показать пароль')}
        </Button>
        {jobId && (
          <Button disabled={isBusy} onClick={() => check(jobId)}>
            {running === 'check' && <Spinner />}
            {t('Проверить готовность')}
          </Button>
        )}
        {job?.state === 'ready' && (
          <Button disabled={isBusy} onClick={() => download(job)}>
            {running === 'download' && <Spinner />}
            {t('Скачать {value0}', { value0: job.filename || t('архив') })}
          </Button>
        )}
      </div>
      {job && (
        <p>
          {t('Состояние:')} {stateText(job)}
        </p>
      )}
    </>
  );
}
