import type { ReactNode } from 'react';
import { useI18n } from '../../i18n/I18nProvider';

/** A value that the engine has told, or the mark that it has not. */
export function NoData({ children }: { children: ReactNode }) {
  const { t } = useI18n();
  const isKnown = children !== null && children !== false && children !== undefined;
  return isKnown ? children : <span className="storage472-no-data">{t('Нет данных')}</span>;
}
