/*
 * Adds a small translated "optional" note after a label, without a wrapper element around both.
 */
import type { ReactNode } from 'react';
import { useI18n } from '../../../i18n/I18nProvider';

export function OptionalLabel({ children }: { children: ReactNode }) {
  const { t } = useI18n();
  return (
    <>
      {children} <small>{t('необязательно')}</small>
    </>
  );
}
