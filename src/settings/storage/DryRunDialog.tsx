/*
 * Shows one cleanup request as a dialog with a preview, a button to check again and a button to
 * confirm. Loading, pinning and committing are done by the `cleanup` object, and the dialog turns
 * its state into texts and disabled buttons. Control runs from the preview to `commit`, and a
 * refresh or a changed pin leads back to a new preview.
 */
import { useI18n } from '../../i18n/I18nProvider';
import { AppModal } from '../../shell/kit/AppModal';
import { Button } from '../../shell/kit/Button';
import { Skeleton } from '../../shell/kit/Skeleton';
import { Spinner } from '../../shell/kit/Spinner';
import { UnavailableState } from '../../shell/kit/UnavailableState';
import { useFocusAfterBusy } from '../../shell/kit/useFocusAfterBusy';
import { CLEANUP_ACTION_LABELS, type CleanupRequest, isPreviewExpired } from './cleanupActions';
import { DryRunBody } from './DryRunBody';
import { stalePreview } from './storageTexts';
import type { Cleanup } from './useCleanup';

/**
 * Needs a text for each action, since it is indexed by the action of the request. The text for
 * 'purge' names what is required first, because that button stays disabled.
 */
const confirmTexts = {
  archive: 'Подтвердить архивирование',
  quarantine: 'Убрать в карантин',
  logs: 'Подтвердить очистку логов и кэша',
  restore: 'Подтвердить восстановление',
  purge: 'Сначала подключите Passkey или Touch ID',
};

/**
 * `cleanup` carries the state and the callbacks, while `request` says which action and pins the
 * preview is for.
 */
interface DryRunDialogProps {
  cleanup: Cleanup;
  request: CleanupRequest;
}

/**
 * Previews a cleanup and runs it after the user's confirmation. Permanent deletion is only
 * previewed.
 */
export function DryRunDialog({ cleanup, request }: DryRunDialogProps) {
  const { t } = useI18n();
  const { preview, isLoading, error, isCommitting, commitError, commit, close } = cleanup;
  const { action } = request;
  const isPurge = action === 'purge';
  // Evaluated while rendering, with no timer here. If the time runs out while the dialog stays
  // unchanged, the button can still look enabled. The tests expect `commit` to load a new preview
  // in that case.
  const isExpired = preview !== null && !isLoading && isPreviewExpired(preview);
  // Blocks pins, the new check and the confirmation. The close button is disabled during a commit
  // but not while a preview loads.
  const isBusy = isLoading || isCommitting;
  // The body is hidden during loading, not removed, and a browser takes the focus from hidden
  // elements. This hook gives the focus back afterwards, for which the body itself can be focused
  // by code.
  const body = useFocusAfterBusy(isLoading);
  return (
    <AppModal
      title={t('Dry-run: {value0}', { value0: t(CLEANUP_ACTION_LABELS[action]) })}
      eyebrow={t('Предпросмотр без изменений')}
      className="storage472-modal"
      onClose={close}
    >
      {isLoading && <Skeleton label={t('Смотрим, что изменится')} lines={5} />}
      <div ref={body} className="storage472-dry-run" tabIndex={-1} hidden={isLoading}>
        {error && (
          <UnavailableState
            title={t('Не удалось узнать, что изменится')}
            description={`${error} ${t('Ничего не изменено. Проверьте соединение и повторите.')}`}
            onRetry={cleanup.refresh}
          />
        )}
        {preview && (
          <DryRunBody request={request} preview={preview} isBusy={isBusy} onPin={cleanup.pin} />
        )}
        {preview && isPurge && (
          <p>
            {t(
              'Для каждого необратимого действия нужен C9. Клиент не может обойти его или принять локальное подтверждение вместо Passkey или биометрии ОС.',
            )}
          </p>
        )}
        {commitError && <p role="alert">{commitError}</p>}
        {isExpired && <p role="alert">{t(stalePreview)}</p>}
      </div>
      <footer className="dialog-actions">
        <Button variant="ghost" disabled={isCommitting} onClick={close}>
          {t('Закрыть')}
        </Button>
        <Button disabled={isBusy} onClick={cleanup.refresh}>
          {t('Проверить ещё раз')}
        </Button>
        {!error && (
          <Button
            variant={isPurge ? 'danger' : 'primary'}
            disabled={!preview || isBusy || isExpired || isPurge}
            title={isPurge ? t('Удалить навсегда можно только с Passkey') : undefined}
            onClick={commit}
          >
            {isCommitting && <Spinner />}
            {t(confirmTexts[action])}
          </Button>
        )}
      </footer>
    </AppModal>
  );
}
