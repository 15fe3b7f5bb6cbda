/*
 * Renders the version section: a check button, a status line, the known versions, the time and
 * error of the last check, and an offer to update. The offer depends first on severity and then on
 * phase, so a critical update looks different from a routine one. All data comes in through props,
 * and a check is requested through onCheck.
 */
import type { UpdateStatus } from '../../engine/records/updates';
import { formatTime } from '../../i18n/formatTime';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { ProgressBar } from '../../shell/kit/ProgressBar';
import { Spinner } from '../../shell/kit/Spinner';
import { readVersionInfo, versionLine } from '../help/version';
import { UpdateButton } from './UpdateButton';
import { updateStatusText } from './updateStatusText';

const timeFormat = {
  day: 'numeric',
  month: 'short',
  hour: '2-digit',
  minute: '2-digit',
} as const;

/**
 * The status holds percent while the bar is given a fraction, so 45 becomes 0.45. A download whose
 * progress is not known yet is drawn as 0.
 */
function DownloadProgress({ status }: { status: UpdateStatus }) {
  const { t } = useI18n();
  return status.phase === 'downloading' ? (
    <ProgressBar label={t('Скачиваем обновление')} value={(status.progress ?? 0) / 100} />
  ) : null;
}

/** Shows the available action for an update, depending on its urgency. */
function UpdateOffer({ status }: { status: UpdateStatus }) {
  const { t } = useI18n();
  // Tested before updateAvailable, so a critical status shows its warning in each phase, even if
  // no newer version is known.
  if (status.severity === 'critical') {
    return (
      <div className="updates473__critical" role="alert" data-update-tier="critical">
        <h3>{t('Важное обновление безопасности')}</h3>
        <p>
          {t('Рекомендуем обновить Tolva сейчас. Текущая работа и черновики не должны пропасть.')}
        </p>
        <DownloadProgress status={status} />
        {status.phase === 'ready' && <p>{t('Готово к установке')}</p>}
        <UpdateButton status={status} now />
      </div>
    );
  }
  // A mandatory severity has no branch here because UpdatesNewsPanel replaces this section with
  // its own notice.
  if (!status.updateAvailable) return null;
  // The installer has not been downloaded yet, so only the download is offered.
  if (status.phase !== 'downloading' && status.phase !== 'ready') {
    // Without a download link there is nothing to act on: phase 'available' with a null
    // downloadUrl renders nothing.
    return status.downloadUrl ? (
      <div data-update-tier="routine">
        <UpdateButton status={status} />
      </div>
    ) : null;
  }
  // Only the phases 'downloading' and 'ready' get here. The progress bar belongs to the first and
  // the button to the second, so the two are not shown together.
  return (
    <div className="updates473__routine" data-update-tier="routine">
      <h3>{t('Обновится при перезапуске')}</h3>
      <p>{t('Спокойное обновление. Tolva завершит его при следующем перезапуске приложения.')}</p>
      <DownloadProgress status={status} />
      {status.phase === 'ready' && <UpdateButton status={status} />}
    </div>
  );
}

interface VersionStatusProps {
  status: UpdateStatus;
  error: string | null;
  isChecking: boolean;
  onCheck: () => void;
}

export function VersionStatus({ status, error, isChecking, onCheck }: VersionStatusProps) {
  const { t } = useI18n();
  const { lastCheckedAt, latestVersion } = status;
  // An engine that reports no version of its own is shown with the current version: currentVersion
  // '0.9.7' alone gives '0.9.7' in both places.
  const engineVersion = status.engineVersion ?? status.currentVersion;
  // engineVersion must follow the spread, or an undefined field in status would overwrite the
  // fallback.
  const info = readVersionInfo({ ...status, engineVersion });
  // Each label also serves as the React key of its row, so the labels must differ in every
  // language. The row for the latest version is left out while that version is unknown.
  const facts = [
    [t('Текущая версия'), versionLine(info)],
    [t('Движок'), info.engineVersion],
    ...(latestVersion ? [[t('Новейшая версия'), latestVersion]] : []),
  ];
  return (
    <section className="updates473__part">
      <header>
        <h2>{t('Версия и обновления')}</h2>
        <Button size="sm" disabled={isChecking} onClick={onCheck}>
          {isChecking && <Spinner />}
          {isChecking ? t('Проверяем…') : t('Проверить обновления')}
        </Button>
      </header>
      <strong>{updateStatusText(status)}</strong>
      <dl>
        {facts.map(([name, value]) => (
          <div key={name}>
            <dt>{name}:</dt>
            <dd>{value}</dd>
          </div>
        ))}
      </dl>
      {lastCheckedAt !== null && (
        <small>
          {t('Последняя проверка: {value0}', { value0: formatTime(lastCheckedAt, timeFormat) })}
        </small>
      )}
      {error && (
        <p role="alert">
          {t('Не удалось проверить обновления')}: {error}
        </p>
      )}
      <UpdateOffer status={status} />
    </section>
  );
}
