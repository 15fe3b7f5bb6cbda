/*
 * Draws the head that the storage panels share: a common eyebrow, the title with a refresh button,
 * and two paragraphs. The texts arrive translated, except for the eyebrow.
 */
import { useI18n } from '../../i18n/I18nProvider';
import { RefreshButton } from '../../shell/kit/RefreshButton';

interface PanelHeadProps {
  /**
   * Set on the heading. The surrounding section must use the same id in `aria-labelledby`.
   */
  id: string;
  title: string;
  description: string;
  /** Explains the terms of this panel. */
  explanation: string;
  refreshLabel: string;
  isLoading: boolean;
  onRefresh: () => void;
}

export function PanelHead({
  id,
  title,
  description,
  explanation,
  refreshLabel,
  isLoading,
  onRefresh,
}: PanelHeadProps) {
  const { t } = useI18n();
  return (
    <>
      <header className="settings-card__head storage472-head">
        <span className="eyebrow">{t('Хранилище и очистка')}</span>
        <h3 id={id}>{title}</h3>
        <RefreshButton
          aria-label={refreshLabel}
          disabled={isLoading}
          isLoading={isLoading}
          onRefresh={onRefresh}
        />
      </header>
      <p>{description}</p>
      <p>{explanation}</p>
    </>
  );
}
