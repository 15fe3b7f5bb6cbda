/*
 * Renders the updates and news screen from its props, and asks the owner for fresh data through a
 * callback once it is mounted. A mandatory severity replaces the whole panel with a notice that
 * offers the update and, where a fallback address exists, a link to continue in the browser.
 * Otherwise the version section comes first and the news follows. The mount effect and the check
 * button share the same callback.
 */
import { useEffect } from 'react';
import type { UpdateStatus } from '../../engine/records/updates';
import { useI18n } from '../../i18n/I18nProvider';
import type { UpdateInfo } from '../../shell/screens/useWorkspace';
import { News } from './News';
import { UpdateButton } from './UpdateButton';
import { VersionStatus } from './VersionStatus';
import './updates.css';

interface UpdatesNewsPanelProps extends Omit<UpdateInfo, 'refresh'> {
  onRefresh: () => void;
}

/** Shown if the engine no longer supports this version. */
function UpdateRequired({ status }: { status: UpdateStatus }) {
  const { t } = useI18n();
  // browserFallbackUrl must be absolute when it is set: the link text passes it to new URL, which
  // throws on a relative address.
  const { minSupportedVersion, browserFallbackUrl } = status;
  return (
    <div
      className="updates473"
      role="alertdialog"
      aria-label={t('Требуется обновление')}
      data-update-tier="mandatory"
    >
      <h2>{t('Требуется обновление')}</h2>
      <p>
        {browserFallbackUrl
          ? t('Эта версия больше не поддерживается. Обновите Tolva или продолжите в браузере.')
          : t('Эта версия больше не поддерживается. Обновите Tolva.')}
      </p>
      {minSupportedVersion && (
        <p>{t('Минимальная версия: {value0}', { value0: minSupportedVersion })}</p>
      )}
      <div className="updates473__actions">
        <UpdateButton status={status} now />
        {browserFallbackUrl && (
          <a href={browserFallbackUrl} target="_blank" rel="noopener noreferrer">
            {t('Продолжить в браузере на')} {new URL(browserFallbackUrl).host}
          </a>
        )}
      </div>
    </div>
  );
}

/** Shows available updates and the news. */
export function UpdatesNewsPanel(props: UpdatesNewsPanelProps) {
  const { status, statusError, cards, feedErrors, checking, onRefresh } = props;
  // Runs again whenever the identity of onRefresh changes, so the owner must pass a stable
  // function.
  useEffect(() => {
    onRefresh();
  }, [onRefresh]);
  // This return stays below the effect because hooks must run on each render, so a refresh is also
  // requested while the mandatory notice is shown.
  if (status.severity === 'mandatory') return <UpdateRequired status={status} />;
  return (
    <div className="updates473">
      <VersionStatus
        status={status}
        error={statusError}
        isChecking={checking}
        onCheck={onRefresh}
      />
      <News cards={cards} errors={feedErrors} />
    </div>
  );
}
