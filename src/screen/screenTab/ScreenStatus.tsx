/*
 * Renders one status line: a dot, a translated label for the kind of picture, and, depending on
 * the state, a sleep note or the page address without its scheme.
 */
import { useI18n } from '../../i18n/I18nProvider';
import { useStore } from '../../shell/kit/useStore';
import type { BrowserStream } from '../browser/useBrowserStream';

interface ScreenStatusProps {
  stream: BrowserStream;
  isLive: boolean;
  hasShot: boolean;
}

/** The kind of the picture below, and the URL of the page. */
export function ScreenStatus({ stream, isLive, hasShot }: ScreenStatusProps) {
  const { t } = useI18n();
  const phase = useStore(stream.state, (state) => state.phase);
  const url = useStore(stream.state, (state) => state.url);
  const isConnecting = phase === 'connecting' || phase === 'reconnecting';

  let text = 'Браузер не открыт';
  // The order matters: a paused live browser must be caught before the general live label. A live
  // stream that reconnects skips to the connecting label, while a tab with only a screenshot keeps
  // the snapshot label even during connecting.
  if (isLive && phase === 'waiting') text = 'Браузер на паузе';
  else if (isLive && !isConnecting) text = 'Браузер · эфир';
  else if (hasShot && !isLive) text = 'Последний снимок';
  else if (isConnecting) text = 'Подключаем…';

  return (
    <p className="side577-status">
      <span className={isLive && !isConnecting ? 'screen-dot is-live' : 'screen-dot'} />
      <strong>{t(text)}</strong>
      {!isLive && phase === 'asleep' && <span>{t('Компьютер спит')}</span>}
      {isLive && url && <span title={url}>{url.replace(/^https?:\/\//, '')}</span>}
    </p>
  );
}
