import type { ReactNode } from 'react';
import { useI18n } from '../i18n/I18nProvider';
import { useFocusAfterBusy } from '../shell/kit/useFocusAfterBusy';

interface CardActionsProps {
  isBusy: boolean;
  /** The form around them has just been saved. */
  isSaved?: boolean;
  children: ReactNode;
}

/** The buttons of a card. They rest while one of them works, and the keyboard stays with them. */
export function CardActions({ isBusy, isSaved, children }: CardActionsProps) {
  const { t } = useI18n();
  const line = useFocusAfterBusy(isBusy);
  return (
    <div ref={line} tabIndex={-1} className="settings-card__actions">
      {children}
      {isSaved && !isBusy && <span role="status">{t('Сохранено')}</span>}
    </div>
  );
}
