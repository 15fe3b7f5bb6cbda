/*
 * Tells the reader that a usage limit has been reached, either as a short line in the thread or as
 * a banner with actions. Only the banner reads the provider's text, from which it takes the reset
 * time.
 */
import { Hourglass, X } from 'lucide-react';
import { useI18n } from '../../i18n/I18nProvider';
import { extractResetTime, localizeTimeUnits } from '../../i18n/resetTime';
import { Button } from '../../shell/kit/Button';
import { IconButton } from '../../shell/kit/IconButton';
import './readiness.css';

export interface ProviderQuotaBannerProps {
  /**
   * Never shown as it stands; it only serves to find the reset time.
   */
  text: string;
  place: 'inline' | 'banner';
  /** The id of the element, for an inline message. */
  id?: string;
  /**
   * Without a handler its button is left out, and the same holds for `onDismiss`. The inline form
   * ignores both.
   */
  onPickModel?: () => void;
  onDismiss?: () => void;
}

/** The provider's usage limit has been reached. The account itself is still signed in. */
export function ProviderQuotaBanner({
  text,
  place,
  id,
  onPickModel,
  onDismiss,
}: ProviderQuotaBannerProps) {
  const { t, language } = useI18n();
  // Returns before the text is parsed, since the inline line names no reset time.
  if (place === 'inline') {
    return (
      <p id={id} className="system-message quota88p1-inline" data-quota88p1="inline">
        <Hourglass aria-hidden="true" />
        {t('quota88p1.inline')}
      </p>
    );
  }
  // If no time is found, the data attribute is empty and the general sentence is used. The
  // attribute keeps the extracted value, while the sentence shows it with time units in the
  // reader's language.
  const reset = extractResetTime(text);
  return (
    <div
      className="quota88p1"
      role="status"
      data-quota88p1="banner"
      data-quota88p1-reset={reset ?? ''}
    >
      <Hourglass aria-hidden="true" />
      <div className="quota88p1__text">
        <strong>{t('quota88p1.title')}</strong>
        <p>
          {reset
            ? t('quota88p1.body_reset', { value0: localizeTimeUnits(reset, language) })
            : t('quota88p1.body')}
        </p>
        {onPickModel && (
          <Button size="sm" onClick={onPickModel}>
            {t('quota88p1.pick')}
          </Button>
        )}
      </div>
      {onDismiss && (
        <IconButton label={t('quota88p1.dismiss')} onClick={onDismiss}>
          <X aria-hidden="true" />
        </IconButton>
      )}
    </div>
  );
}
