import { useI18n } from '../../i18n/I18nProvider';
import { formatShortcut } from '../../shell/device/formatShortcut';

/** Not translated, because keyboards of all languages have these labels. */
const keys = { enter: 'Enter', tab: 'Tab' };

/** Lists the keyboard shortcuts of the search. */
export function SearchFooter() {
  const { t } = useI18n();
  return (
    <footer className="tolva-search-foot" aria-hidden="true">
      <span>
        <kbd>↑</kbd>
        <kbd>↓</kbd> {t('выбор')}
      </span>
      <span>
        <kbd>{keys.enter}</kbd> {t('открыть')}
      </span>
      <span>
        <kbd>{keys.tab}</kbd> {t('внутрь бота')}
      </span>
      <span>{formatShortcut(t('⌘1–5 · быстрый выбор бота'))}</span>
    </footer>
  );
}
