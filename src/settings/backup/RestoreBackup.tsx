/*
 * Leads from a chosen file to a replaced workspace in fixed steps: upload, preview with the
 * password, typed confirmation, restore. Each step unlocks the next through state: the upload id
 * enables the preview, and the preview's contents reveal the comparison, the warnings and the
 * confirmation field. Choosing another file starts over. After a restore the page reloads, with a
 * short delay and a saved notice that carries the success message across.
 */
import { useState } from 'react';
import {
  type BackupPreview,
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
import { BackupCorrections } from './BackupCorrections';

/** Gives the user time to read the success message. */
const RELOAD_DELAY_MS = 1500;
const archiveTypes = '.kvbbackup,.zip,.tolva,.backup,application/zip,application/octet-stream';
/**
 * The user must type this word before the workspace is replaced. The engine expects its own
 * confirmation value.
 */
const confirmationWords = { en: 'RESTORE', ru: 'ВОССТАНОВИТЬ' };

interface RestoreBackupProps {
  action: Action;
  password: string;
  isLongEnough: boolean;
  onRestored: () => void;
}

/** Restores the workspace from an encrypted backup, after a preview of its content. */
export function RestoreBackup({ action, password, isLongEnough, onRestored }: RestoreBackupProps) {
  const { t, language } = useI18n();
  const { engine } = useWorkspace();
  const { running, run } = action;
  // The action is shared with CreateBackup, so a running export blocks these steps too.
  const isBusy = running !== null;
  const [uploadId, setUploadId] = useState<string | null>(null);
  /** Null until the archive has been checked. */
  const [contents, setContents] = useState<BackupPreview | null>(null);
  const [confirmationInput, setConfirmationInput] = useState('');
  // The typed text is compared exactly, so "restore" in lower case or a trailing space keeps the
  // button disabled. A further interface language needs its own word in the table above.
  const confirmationWord = confirmationWords[language];
  // Changes the three values together, so the preview and the typed word of one file never stand
  // beside the id of another.
  const selectUpload = (id: string | null) => {
    setUploadId(id);
    setContents(null);
    setConfirmationInput('');
  };

  const upload = (file: File) =>
    run(
      'upload',
      async () => {
        // Clears the preview of the previous file.
        selectUpload(null);
        // Reached only if the upload succeeds. After a failure the id stays null, and the restore
        // panel stays hidden.
        selectUpload((await uploadBackup(engine.api, file)).id);
      },
      t('Файл загружен. Введите пароль для проверки.'),
    );
  // The password is sent only with this request; the restore later names just the upload id.
  const preview = (id: string) =>
    run(
      'preview',
      async () => setContents(await previewBackup(engine.api, id, password)),
      t('Архив проверен движком. Восстановление ещё не запускалось.'),
    );
  // Shared by the status line and the notice saved for after the reload, so both show the same
  // text.
  const success = t('Восстановление завершено.');
  const restore = (id: string) =>
    run(
      'restore',
      async () => {
        // Everything below waits for this call and the refresh. If the restore fails, no reload is
        // scheduled and the upload stays selected for another try.
        await restoreBackup(engine.api, id);
        await engine.refreshAll();
        // Reloads the page, because its data belongs to the replaced workspace.
        setTimeout(() => {
          // The notice has to be saved before the reload, which discards the state held in memory,
          // including the status line.
          saveReloadNotice(success);
          window.location.reload();
        }, RELOAD_DELAY_MS);
        // Closes the restore panel at once, so the same upload cannot be restored again during the
        // 1.5 seconds before the reload. The callback then clears the password held by the parent.
        selectUpload(null);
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
          <SwitchedOffParts preview={contents} />
          {contents.corrections.length > 0 && (
            <BackupCorrections corrections={contents.corrections} />
          )}
          <TextField
            autoComplete="off"
            label={t('Введите ВОССТАНОВИТЬ')}
            value={confirmationInput}
            onChange={(event) => setConfirmationInput(event.target.value)}
          />
          <Button
            variant="danger"
            disabled={isBusy || confirmationInput !== confirmationWord}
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

/** Lists what leads to this computer or its network, and is therefore off after the restore. */
function SwitchedOffParts({ preview }: { preview: BackupPreview }) {
  const { t } = useI18n();
  const { mcpServers, sshServers, browser } = preview;
  // Brings three sources to one shape of name and target. MCP servers already have it, an SSH
  // server gets a sentence around its name, and the two browser settings add a row only when they
  // are set in the archive.
  const parts = [
    ...mcpServers,
    ...sshServers.map(({ name, target }) => ({
      name: t('Сервер SSH {value0}, его нужно проверить снова:', { value0: name }),
      target,
    })),
    ...(browser.localNetwork
      ? [{ name: t('Доступ браузера ботов к локальной сети'), target: '' }]
      : []),
    ...(browser.proxy ? [{ name: t('Прокси браузера ботов:'), target: browser.proxy }] : []),
  ];
  // Without any parts the introductory sentence is left out as well.
  if (parts.length === 0) return null;
  return (
    <>
      <p>{t('Это вернётся из копии выключенным. Включайте только то, что знаете:')}</p>
      <ul>
        {parts.map(({ name, target }) => (
          <li key={`${name} ${target}`}>
            {name} {target && <code>{target}</code>}
          </li>
        ))}
      </ul>
    </>
  );
}
