/*
 * Shows a failure message whose title and button text have translated defaults. The component does
 * not retry by itself: it calls `onRetry`, and the parent reports progress through `busy`.
 */
import { CircleAlert, RefreshCw } from 'lucide-react';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from './Button';
import { Spinner } from './Spinner';
import './UnavailableState.css';

interface UnavailableStateProps {
  title?: string;
  description: string;
  /**
   * Without it, no button appears.
   */
  onRetry?: () => void;
  retryLabel?: string;
  /**
   * Disables the button and swaps its icon for a spinner, so a second press cannot start another
   * retry.
   */
  busy?: boolean;
}

/** Explains what has failed and lets the user try again. */
export function UnavailableState({
  title,
  description,
  onRetry,
  retryLabel,
  busy = false,
}: UnavailableStateProps) {
  const { t } = useI18n();
  return (
    <div className="unavailable" role="status">
      <CircleAlert className="unavailable__icon" aria-hidden="true" />
      <h2>{title ?? t('Сейчас недоступно')}</h2>
      <p>{description}</p>
      {onRetry && (
        <Button size="sm" disabled={busy} onClick={() => onRetry()}>
          {busy ? <Spinner /> : <RefreshCw size={14} aria-hidden="true" />}
          {retryLabel ?? t('Повторить')}
        </Button>
      )}
    </div>
  );
}
