import { useI18n } from '../../i18n/I18nProvider';
import { formatShortcut } from '../../shell/device/formatShortcut';

/** As they are printed on keyboards of every language. */
const keys = { enter: 'Enter', tab: 'Tab' };

/** What the keyboard can do here. */
export function SearchFoot() {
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
