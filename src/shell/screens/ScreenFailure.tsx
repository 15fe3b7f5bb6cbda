import { findNewRelease } from '../../engine/loading/findNewRelease';
import { release } from '../../engine/loading/newRelease';
import { useI18n } from '../../i18n/I18nProvider';
import { AppModal } from '../kit/AppModal';
import { UnavailableState } from '../kit/UnavailableState';
import { useStore } from '../kit/useStore';

interface ScreenFailureProps {
  onRetry: () => void;
  onClose?: (() => void) | undefined;
}

/** An error message with a Retry button, in place of a screen that could not load. */
export function ScreenFailure({ onRetry, onClose }: ScreenFailureProps) {
  const { t } = useI18n();
  const { isNewReady } = useStore(release, (state) => state);
  const retry = async () => {
    // An update has deleted the files of this page, so loading them again cannot succeed.
    if (await findNewRelease()) window.location.reload();
    else onRetry();
  };
  const message = (
    <UnavailableState
      title={t('Экран не открылся')}
      description={
        isNewReady
          ? t('Новая версия Tolva готова.')
          : t('Остальное работает, ничего не потеряно. Проверьте связь и повторите.')
      }
      onRetry={retry}
    />
  );
  if (!onClose) return <div className="screen-failure">{message}</div>;
  return (
    <AppModal title={t('Что-то пошло не так')} onClose={onClose}>
      {message}
    </AppModal>
  );
}
