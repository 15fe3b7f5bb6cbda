/*
 * Shows status lines about who controls the browser, with any error below them.
 */
import { useI18n } from '../../i18n/I18nProvider';
import { Notices } from '../browser/Notices';
import type { BrowserStream } from '../browser/useBrowserStream';

interface ScreenNotesProps {
  stream: BrowserStream;
  isHolding: boolean;
  isSteering: boolean;
  /** Who controls the browser, or "screen" if a screenshot is shown instead. */
  mode: string;
  error: string | null;
}

/** Explains who is in control, and shows errors. */
export function ScreenNotes({ stream, isHolding, isSteering, mode, error }: ScreenNotesProps) {
  const { t } = useI18n();
  // The hint about clicking on the screen appears only while steering. The choice has no effect
  // unless `isHolding` is true.
  const controlText = isSteering
    ? 'Вы управляете: нажимайте, кликайте и прокручивайте прямо на экране. Бот ждёт, пока вы вернёте управление.'
    : 'Вы управляете. Бот ждёт, пока вы вернёте управление.';
  // An error has one outlet per mode: `Notices` receives it for a stream, and a plain alert shows
  // it over a screenshot, where `Notices` is not rendered.
  return (
    <div className="browser-notices">
      {isHolding && <p role="status">{t(controlText)}</p>}
      {mode === 'held-elsewhere' && (
        <p role="status">{t('Управление уже у человека в другом окне.')}</p>
      )}
      {mode !== 'screen' && <Notices stream={stream} error={error} />}
      {mode === 'screen' && error && <p role="alert">{error}</p>}
    </div>
  );
}
