import type { ReactNode } from 'react';
import { useI18n } from '../i18n/I18nProvider';
import { useFocusAfterBusy } from '../shell/kit/useFocusAfterBusy';

interface CardActionsProps {
  isBusy: boolean;
  /** True after the surrounding form was saved, to show a confirmation. */
  isSaved?: boolean;
  children: ReactNode;
}

/**
 * The buttons of a card. A button that was disabled while its action ran gets the keyboard focus
 * back.
 */
export function CardActions({ isBusy, isSaved, children }: CardActionsProps) {
  const { t } = useI18n();
  const container = useFocusAfterBusy(isBusy);
  return (
    <div ref={container} tabIndex={-1} className="settings-card__actions">
      {children}
      {isSaved && !isBusy && <span role="status">{t('Сохранено')}</span>}
    </div>
  );
}
