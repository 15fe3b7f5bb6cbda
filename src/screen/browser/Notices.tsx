/*
 * Renders up to three messages from the stream state and the caller's `error`. They are
 * independent, so several can stand together, except that an error with the same text as the
 * notice is left out.
 */
import { useI18n } from '../../i18n/I18nProvider';
import { useStore } from '../../shell/kit/useStore';
import type { BrowserStream } from './useBrowserStream';
import './Notices.css';

interface NoticesProps {
  stream: BrowserStream;
  /** Why the user's last action has failed. */
  error: string | null;
}

/** Shows errors, and notices from the engine. */
export function Notices({ stream, error }: NoticesProps) {
  const { t } = useI18n();
  const notice = useStore(stream.state, (state) => state.notice);
  // Halted input matters only to a user in control, since the advice is to hand control back and
  // take it again.
  const isHalted = useStore(
    stream.state,
    ({ inputHalted, control }) => inputHalted && control.controlling,
  );
  return (
    <div className="browser-notices">
      {isHalted && (
        <p role="status">
          {t('Ввод остановлен после ошибки. Нажмите «Готово» и возьмите управление снова.')}
        </p>
      )}
      {notice && <p role="status">{notice}</p>}
      {error && error !== notice && <p role="alert">{error}</p>}
    </div>
  );
}
