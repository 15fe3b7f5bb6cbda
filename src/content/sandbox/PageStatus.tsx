import { useI18n } from '../../i18n/I18nProvider';

/**
 * The status of a page. It reserves space for the longest status text, so that the content below
 * does not move.
 */
export function PageStatus({ children }: { children: string }) {
  const { t } = useI18n();
  return (
    <small
      className="show-html-471__state"
      data-longest={t('Статичный HTML · скрипты и переходы отключены')}
    >
      <span>{children}</span>
    </small>
  );
}
