import { useI18n } from '../../i18n/I18nProvider';

/** What a page does just now, with room for its longest state: nothing below moves when it starts. */
export function PageState({ children }: { children: string }) {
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
