import { useI18n } from '../../i18n/I18nProvider';
import { AppModal } from '../kit/AppModal';
import { UnavailableState } from '../kit/UnavailableState';

interface ScreenFailureProps {
  onRetry: () => void;
  onClose?: (() => void) | undefined;
}

/** An error message with a Retry button, in place of a screen that could not load. */
export function ScreenFailure({ onRetry, onClose }: ScreenFailureProps) {
  const { t } = useI18n();
  const message = (
    <UnavailableState
      title={t('Экран не открылся')}
      description={t('Остальное работает, ничего не потеряно. Проверьте связь и повторите.')}
      onRetry={onRetry}
    />
  );
  if (!onClose) return <div className="screen-failure">{message}</div>;
  return (
    <AppModal title={t('Что-то пошло не так')} onClose={onClose}>
      {message}
    </AppModal>
  );
}
