import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { saveBlobDownload } from '../../chat/media/files/saveBlobDownload';
import { newId } from '../../engine/client/headers';
import {
  type BackupProgram,
  downloadBackup,
  getBackupJob,
  previewBackup,
  restoreBackup,
  startBackup,
  uploadBackup,
} from '../../engine/endpoints/backup';
import type { BackupJob } from '../../engine/records/workspaceTypes';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { Pill } from '../../shell/kit/Pill';
import { TextField } from '../../shell/kit/TextField';
import { useAction } from '../../shell/kit/useAction';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import '../frame/settings.css';

const shortestPassword = 12;
/** Long enough to read that it worked. */
const readingMs = 1500;
const archiveTypes = '.kvbbackup,.zip,.tolva,.backup,application/zip,application/octet-stream';
const lookAgainMs = 1000;
/** What the user types before a workspace is replaced. The engine gets a word of its own. */
const confirmationWords = { en: 'RESTORE', ru: 'ВОССТАНОВИТЬ' };

/** The whole workspace as one protected file, and back. */
export function BackupSettings() {
  const { t, language } = useI18n();
  const { engine } = useWorkspace();
  const { running, error, done, run, clear } = useAction();
  const busy = running !== null;
  const picker = useRef<HTMLInputElement>(null);
  const [password, setPassword] = useState('');
  // Nobody can open an archive whose password has a slip in it.
  const [isReadable, setReadable] = useState(false);
  const [jobId, setJobId] = useState<string | null>(null);
  const [job, setJob] = useState<BackupJob | null>(null);
  const [uploadId, setUploadId] = useState<string | null>(null);
  /** Null before the archive was checked. */
  const [programs, setPrograms] = useState<BackupProgram[] | null>(null);
  const [typed, setTyped] = useState('');
  const word = confirmationWords[language];
  const isLongEnough = password.length >= shortestPassword;

  const start = () =>
    run(
      'start',
      async () => {
        const id = newId();
        const started = await startBackup(engine.api, id, password);
        setJobId(id);
        setJob(started);
      },
      t('Экспорт начат. Готовность проверяется отдельной кнопкой.'),
    );

  const check = (id: string) =>
    run(
      'check',
      async () => setJob(await getBackupJob(engine.api, id)),
      t('Состояние архива обновлено.'),
    );

  // It takes as long as the workspace is large; nobody should have to ask again and again.
  const isRunning = job?.state === 'running';
  const takeEnd = useEffectEvent((ended: BackupJob) => {
    setJob(ended);
    // That it was started is no news any more.
    if (running === null) clear();
  });
  useEffect(() => {
    if (!isRunning || !jobId) return;
    const timer = setInterval(async () => {
      const now = await getBackupJob(engine.api, jobId).catch(() => null);
      if (now && now.state !== 'running') takeEnd(now);
    }, lookAgainMs);
    return () => clearInterval(timer);
  }, [engine, isRunning, jobId]);

  const download = ({ id, filename }: BackupJob) =>
    run(
      'download',
      async () => {
        if (!id) return;
        saveBlobDownload(await downloadBackup(engine.api, id), filename);
      },
      t('Архив передан браузеру для сохранения.'),
    );

  const upload = (file: File) =>
    run(
      'upload',
      async () => {
        const { id } = await uploadBackup(engine.api, file);
        setUploadId(id);
        setPrograms(null);
        setTyped('');
      },
      t('Файл загружен. Введите пароль для проверки.'),
    );

  const preview = (id: string) =>
    run(
      'preview',
      async () => {
        setPrograms(await previewBackup(engine.api, id, password));
      },
      t('Движок проверил архив. Восстановление не начиналось.'),
    );

  const restore = (id: string) =>
    run(
      'restore',
      async () => {
        await restoreBackup(engine.api, id);
        await engine.refreshAll();
        // What this page has read belongs to the workspace that was replaced.
        setTimeout(() => window.location.reload(), readingMs);
        setPassword('');
        setUploadId(null);
        setPrograms(null);
        setTyped('');
      },
      t('Восстановление подтверждено и завершено движком.'),
    );

  const stateText = ({ state, error: reason }: BackupJob) => {
    if (state === 'running') return t('создаётся');
    if (state === 'ready') return t('готов');
    return t('ошибка: {value0}', { value0: reason || t('неизвестно') });
  };

  return (
    <section className="settings-card" data-backup-settings="">
      <header className="settings-card__head">
        <span className="eyebrow">{t('Резервная копия')}</span>
        <h3>{t('Полная резервная копия Tolva')}</h3>
        <Pill>{t('Явное подтверждение')}</Pill>
      </header>
      <TextField
        type={isReadable ? 'text' : 'password'}
        autoComplete="new-password"
        spellCheck={false}
        label={t('Пароль архива')}
        placeholder={t('Не используйте пароль от учётной записи')}
        hint={t('Не меньше 12 символов')}
        value={password}
        onChange={(event) => setPassword(event.target.value)}
      />
      <div className="settings-card__actions">
        <Button variant="primary" disabled={busy || !isLongEnough} onClick={start}>
          {t('Экспортировать всё')}
        </Button>
        <Button variant="ghost" disabled={!password} onClick={() => setReadable(!isReadable)}>
          {isReadable ? t('Скрыть пароль') : t('Показать пароль')}
        </Button>
        {jobId && (
          <Button disabled={busy} onClick={() => check(jobId)}>
            {t('Проверить готовность')}
          </Button>
        )}
        {job?.state === 'ready' && (
          <Button disabled={busy} onClick={() => download(job)}>
            {t('Скачать {value0}', { value0: job.filename || t('архив') })}
          </Button>
        )}
      </div>
      {job && (
        <p>
          {t('Состояние:')} {stateText(job)}
        </p>
      )}
      <hr />
      <input
        ref={picker}
        type="file"
        hidden
        accept={archiveTypes}
        aria-label={t('Загрузить файл копии')}
        onChange={({ target }) => {
          const file = target.files?.[0];
          target.value = '';
          if (file) void upload(file);
        }}
      />
      <div className="settings-card__actions">
        <Button disabled={busy} onClick={() => picker.current?.click()}>
          {t('Загрузить файл копии')}
        </Button>
        <Button
          disabled={busy || !uploadId || !isLongEnough}
          onClick={() => uploadId && preview(uploadId)}
        >
          {t('Предпросмотр')}
        </Button>
      </div>
      {uploadId && <p>{t('Файл принят движком. Проверка ничего не восстанавливает.')}</p>}
      {uploadId && programs && (
        <div className="settings-card__warning">
          <strong>{t('Восстановление заменит текущее пространство')}</strong>
          <p>{t('Ничего не произойдёт, пока вы не введёте слово и не нажмёте кнопку.')}</p>
          {programs.length > 0 && (
            <>
              <p>
                {t(
                  'Программы из копии вернутся выключенными. Включайте только те, которые знаете:',
                )}
              </p>
              <ul>
                {programs.map(({ name, command }) => (
                  <li key={name}>
                    {name} {command && <code>{command}</code>}
                  </li>
                ))}
              </ul>
            </>
          )}
          <TextField
            autoComplete="off"
            label={t('Введите {value0}', { value0: word })}
            value={typed}
            onChange={(event) => setTyped(event.target.value)}
          />
          <Button
            variant="danger"
            disabled={busy || typed !== word}
            onClick={() => restore(uploadId)}
          >
            {t('Восстановить из архива')}
          </Button>
        </div>
      )}
      {error && <p role="alert">{error}</p>}
      {done && <p role="status">{done}</p>}
    </section>
  );
}
