/*
 * Shows what is happening with the cloud workspace and the one action that fits its state. The
 * component keeps no state of its own: the status comes from the session, while the running
 * action, the notice and the callbacks come from the cabinet page. The status selects the main
 * text, with a default for statuses that have no text of their own, and the notice about the last
 * action is added below it.
 */
import type { ReactNode } from 'react';
import type { TenantStatus } from '../../engine/records/types';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { ProgressBar } from '../../shell/kit/ProgressBar';
import { Spinner } from '../../shell/kit/Spinner';
import type { CabinetAction, CabinetNote } from './CloudCabinet';

interface CloudWorkspaceCardProps {
  status: TenantStatus;
  /**
   * Any action disables the button here, including a sign-out that was started in the page header.
   */
  running: CabinetAction | null;
  note: CabinetNote | null;
  ensure: () => void;
  signOut: () => void;
}

/** The status of the cloud workspace and the actions for it. */
export function CloudWorkspaceCard({
  status,
  running,
  note,
  ensure,
  signOut,
}: CloudWorkspaceCardProps) {
  const { t } = useI18n();
  // Builds the button for either action. The spinner appears only on the button of the running
  // action, although every running action disables it.
  const button = (action: CabinetAction, text: string): ReactNode => (
    <Button
      variant={action === 'ensure' ? 'primary' : 'secondary'}
      disabled={running !== null}
      onClick={action === 'ensure' ? ensure : signOut}
    >
      {running === action && <Spinner />}
      {t(text)}
    </Button>
  );

  // A status without an entry gets the default text at the `??` below. While the workspace is
  // being prepared there is no button, because the cabinet polls by itself. A revoked account can
  // only sign out here, since starting the workspace again is not offered.
  const contents: Partial<Record<TenantStatus, ReactNode>> = {
    provisioning: (
      <>
        <h2>
          <Spinner />
          {t('Готовим ваш личный облачный Tolva…')}
        </h2>
        <p>
          {t('Обычно это занимает пару минут. Чат откроется сам — обновлять страницу не нужно.')}
        </p>
        <ProgressBar label={t('Готовим ваш личный облачный Tolva…')} />
      </>
    ),
    revoked: (
      <>
        <h2>{t('Доступ по инвайту отозван')}</h2>
        <p>
          {t(
            'Облачный Tolva недоступен для этого аккаунта. Можно бесплатно установить Tolva на свой компьютер — или выйти.',
          )}
        </p>
        {button('logout', 'Выйти')}
      </>
    ),
    error: (
      <>
        <h2>{t('Не удалось запустить облачный Tolva')}</h2>
        <p>{t('Ваши данные в порядке. Нажмите «Повторить запуск» — обычно этого достаточно.')}</p>
        {button('ensure', 'Повторить запуск')}
      </>
    ),
  };

  // The `not_ready` notice is left out during preparation, where the main text already says so.
  // For example, after a retry from `error` the reloaded status may be `provisioning`: the note is
  // set, but only the progress text appears. If the status is still `error`, the notice is shown.
  return (
    <section className="cabinet576__card">
      <span className="eyebrow">{t('Ваш облачный Tolva')}</span>
      {contents[status] ?? (
        <>
          <h2>{t('Доступ по инвайту активирован')}</h2>
          <p>
            {t(
              'Облачный Tolva ещё не подключён. Мы не обновляем эту страницу сами — нажмите «Проверить готовность», когда захотите проверить.',
            )}
          </p>
          <p>
            {t(
              'А пока можно включить вход по Face ID / Touch ID и установить Tolva на компьютер или телефон.',
            )}
          </p>
          {button('ensure', running === 'ensure' ? 'Проверяем…' : 'Проверить готовность')}
        </>
      )}
      {note === 'not_ready' && status !== 'provisioning' && (
        <p role="status">{t('Пока не готово. Проверьте ещё раз чуть позже.')}</p>
      )}
      {note === 'ensure_failed' && (
        <p className="cabinet576__alert" role="alert">
          {t('Запуск не начался. Попробуйте через минуту.')}
        </p>
      )}
    </section>
  );
}
