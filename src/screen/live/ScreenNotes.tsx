/*
 * Shows the status lines below the bot's screen: who has control, and the current error. An error
 * appears once, through `Notices` for a live browser or as a plain alert when `mode` is `screen`.
 */
import { useI18n } from '../../i18n/I18nProvider';
import { Notices } from '../browser/Notices';
import type { BrowserStream } from '../browser/useBrowserStream';

interface ScreenNotesProps {
  stream: BrowserStream;
  isHolding: boolean;
  isSteering: boolean;
  /** Who steers the browser, or "screen" when a picture stands in its place. */
  mode: string;
  error: string | null;
}

/** Who steers now, and what that means. */
export function ScreenNotes({ stream, isHolding, isSteering, mode, error }: ScreenNotesProps) {
  const { t } = useI18n();
  // Holding control doesn't always mean that input is possible. Only the first text tells the user
  // to click on the screen.
  const holding = isSteering
    ? 'Вы управляете: нажимайте, кликайте и прокручивайте прямо на экране. Бот ждёт, пока вы вернёте управление.'
    : 'Вы управляете. Бот ждёт, пока вы вернёте управление.';
  return (
    <div className="browser-notices">
      {isHolding && <p role="status">{t(holding)}</p>}
      {mode === 'held-elsewhere' && (
        <p role="status">{t('Управление уже у человека в другом окне.')}</p>
      )}
      {mode !== 'screen' && <Notices stream={stream} error={error} />}
      {mode === 'screen' && error && <p role="alert">{error}</p>}
    </div>
  );
}
