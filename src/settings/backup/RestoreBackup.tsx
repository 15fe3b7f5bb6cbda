import { useState } from 'react';
import {
  type BackupPreview,
  type BackupProgram,
  previewBackup,
  restoreBackup,
  uploadBackup,
} from '../../engine/endpoints/backup';
import { useI18n } from '../../i18n/I18nProvider';
import { saveReloadNotice } from '../../shell/engineState/reloadNotice';
import { Button } from '../../shell/kit/Button';
import { FilePicker } from '../../shell/kit/FilePicker';
import { Spinner } from '../../shell/kit/Spinner';
import { TextField } from '../../shell/kit/TextField';
import type { Action } from '../../shell/kit/useAction';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { BackupComparison } from './BackupComparison';

/** Long enough to read that it worked. */
const readingMs = 1500;
const archiveTypes = '.kvbbackup,.zip,.tolva,.backup,application/zip,application/octet-stream';
/** What the user types before a workspace is replaced. The engine gets a word of its own. */
const confirmationWords = { en: 'RESTORE', ru: 'ВОССТАНОВИТЬ' };

interface RestoreBackupProps {
  action: Action;
  password: string;
  isLongEnough: boolean;
  onRestored: () => void;
}

/** A protected file, looked at before it takes the place of the workspace. */
export function RestoreBackup({ action, password, isLongEnough, onRestored }: RestoreBackupProps) {
  const { t, language } = useI18n();
  const { engine } = useWorkspace();
  const { running, run } = action;
  const isBusy = running !== null;
  const [uploadId, setUploadId] = useState<string | null>(null);
  /** Null before the archive was checked. */
  const [contents, setContents] = useState<BackupPreview | null>(null);
  const [typed, setTyped] = useState('');
  const word = confirmationWords[language];
  const take = (id: string | null) => {
    setUploadId(id);
    setContents(null);
    setTyped('');
  };

  const upload = (file: File) =>
    run(
      'upload',
      async () => {
        // What stands there belongs to the file before.
        take(null);
        take((await uploadBackup(engine.api, file)).id);
      },
      t('Файл загружен. Введите пароль для проверки.'),
    );
  const preview = (id: string) =>
    run(
      'preview',
      async () => setContents(await previewBackup(engine.api, id, password)),
      t('Архив проверен движком. Восстановление ещё не запускалось.'),
    );
  const success = t('Восстановление завершено.');
  const restore = (id: string) =>
    run(
      'restore',
      async () => {
        await restoreBackup(engine.api, id);
        await engine.refreshAll();
        // What this page has read belongs to the workspace that was replaced.
        setTimeout(() => {
          saveReloadNotice(success);
          window.location.reload();
        }, readingMs);
        take(null);
        onRestored();
      },
      success,
    );

  return (
    <>
      <div className="settings-card__actions">
        <FilePicker
          label={t('Загрузить файл копии')}
          accept={archiveTypes}
          disabled={isBusy}
          onFile={upload}
        >
          {running === 'upload' && <Spinner />}
          {t('Загрузить файл копии')}
        </FilePicker>
        <Button
          disabled={isBusy || !uploadId || !isLongEnough}
          onClick={() => uploadId && preview(uploadId)}
        >
          {running === 'preview' && <Spinner />}
          {t('Предпросмотр')}
        </Button>
      </div>
      {uploadId && <p>{t('Файл принят. Проверка ничего не восстанавливает.')}</p>}
      {uploadId && contents && (
        <div className="settings-card__warning">
          <strong>{t('Восстановление заменит текущее пространство')}</strong>
          <BackupComparison preview={contents} />
          <p>{t('Ничего не произойдёт, пока вы не введёте слово и не нажмёте кнопку.')}</p>
          {contents.programs.length > 0 && <Programs programs={contents.programs} />}
          <TextField
            autoComplete="off"
            label={t('Введите ВОССТАНОВИТЬ')}
            value={typed}
            onChange={(event) => setTyped(event.target.value)}
          />
          <Button
            variant="danger"
            disabled={isBusy || typed !== word}
            onClick={() => restore(uploadId)}
          >
            {running === 'restore' && <Spinner />}
            {t('Восстановить из архива')}
          </Button>
        </div>
      )}
    </>
  );
}

function Programs({ programs }: { programs: BackupProgram[] }) {
  const { t } = useI18n();
  return (
    <>
      <p>{t('Программы из копии вернутся выключенными. Включайте только те, которые знаете:')}</p>
      <ul>
        {programs.map(({ name, command }) => (
          <li key={name}>
            {name} {command && <code>{command}</code>}
          </li>
        ))}
      </ul>
    </>
  );
}
