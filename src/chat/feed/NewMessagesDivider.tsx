/*
 * Draws a labelled separator above new messages. The number is added only from two upwards: a
 * count of 3 gives "Новые сообщения · 3", while 1 gives the label alone.
 */
import { useI18n } from '../../i18n/I18nProvider';

export interface NewMessagesDividerProps {
  count: number;
  leaving: boolean;
}

export function NewMessagesDivider({ count, leaving }: NewMessagesDividerProps) {
  const { t } = useI18n();
  // Also names the separator for screen readers, without the count.
  const label = t('Новые сообщения');
  return (
    // biome-ignore lint/a11y/useSemanticElements: an `hr` cannot contain text
    <div
      className="new-divider-seq62"
      role="separator"
      aria-label={label}
      data-new-divider-seq62={leaving ? 'leaving' : 'shown'}
      data-find590-skip
    >
      <span />
      {count > 1 ? `${label} · ${count}` : label}
      <span />
    </div>
  );
}
