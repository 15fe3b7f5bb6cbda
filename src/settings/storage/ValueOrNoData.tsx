import type { ReactNode } from 'react';
import { useI18n } from '../../i18n/I18nProvider';

/** Shows a value, or a placeholder if the engine has not reported it. */
export function ValueOrNoData({ children }: { children: ReactNode }) {
  const { t } = useI18n();
  const isKnown = children !== null && children !== false && children !== undefined;
  return isKnown ? children : <span className="storage472-no-data">{t('Нет данных')}</span>;
}
