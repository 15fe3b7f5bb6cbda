import { Check, LoaderCircle, RotateCw, Send, Wrench, Zap } from 'lucide-react';
import { useI18n } from '../../i18n/I18nProvider';
import { useStore } from '../../shell/kit/useStore';
import { type Download, DownloadButton } from './DownloadButton';
import type { SandboxSession } from './sandboxSession';
import type { FallbackReason } from './types';

const icon = { size: 16, strokeWidth: 1.75, 'aria-hidden': true } as const;

interface LiveBarProps {
  session: SandboxSession;
  isLive: boolean;
  /** Absent where the bar has no room for it. */
  download: Download | null;
}

export function LiveBar({ session, isLive, download }: LiveBarProps) {
  const { t } = useI18n();
  const sentLabel = useStore(session.view, (view) => view.sentLabel);
  const isKeptBack = useStore(session.view, (view) => view.isKeptBack);
  return (
    <div className="sandbox-seq74__bar sandbox-seq74__bar--live" data-sandbox-live-seq74="">
      <span className="sandbox-seq74__state">
        {isLive ? <Zap {...icon} /> : <LoaderCircle {...icon} className="sandbox-seq74__spin" />}
        {isLive ? t('Живой режим · изолированная песочница') : t('Запускаю приложение…')}
      </span>
      {sentLabel && (
        <span className="canvas-seq77__sent" role="status" data-canvas-sent-seq77="">
          <Send {...icon} />
          {t('Отправлено из Canvas: {value0}', { value0: sentLabel })}
        </span>
      )}
      {isKeptBack && (
        <span className="canvas-seq77__sent is-kept-back" role="status">
          {t('Страница из другого чата. Откройте его, чтобы отправить.')}
        </span>
      )}
      {download && <DownloadButton download={download} />}
    </div>
  );
}

const reasons: Record<FallbackReason, string> = {
  offline: 'Нет сети — показана безопасная копия без скриптов.',
  'too-large': 'Приложение слишком большое для живого режима — показана безопасная копия.',
  timeout: 'Живой режим сейчас недоступен — показана безопасная копия без скриптов.',
};

interface FallbackBarProps {
  reason: FallbackReason;
  download: Download;
  onRetry: () => void;
}

export function FallbackBar({ reason, download, onRetry }: FallbackBarProps) {
  const { t } = useI18n();
  return (
    <div className="sandbox-seq74__bar" role="note" data-sandbox-note-seq74="">
      <span className="sandbox-seq74__state">{t(reasons[reason])}</span>
      {reason !== 'too-large' && (
        <button type="button" className="sandbox-seq74__btn" onClick={onRetry}>
          <RotateCw {...icon} />
          {t('Повторить')}
        </button>
      )}
      <DownloadButton download={download} />
    </div>
  );
}

/** What went wrong in the app, with the offer to have the bot repair it. */
export function AppError({ session }: { session: SandboxSession }) {
  const { t } = useI18n();
  const error = useStore(session.view, (view) => view.error);
  const isHealed = useStore(session.view, (view) => view.isHealed);
  if (!error) return null;
  const line = error.line === null ? '' : ` · ${t('строка {value0}', { value0: error.line })}`;
  return (
    <div
      className="sandbox-seq74__error canvas-seq77__error"
      role="alert"
      data-sandbox-error-seq74=""
      data-canvas-error-seq77=""
    >
      <span className="canvas-seq77__error-text">{error.message + line}</span>
      {isHealed ? (
        <span className="canvas-seq77__healed" data-canvas-healed-seq77="">
          <Check {...icon} />
          {t('Запрос на починку отправлен')}
        </span>
      ) : (
        <button
          type="button"
          className="canvas-seq77__heal"
          data-canvas-heal-seq77=""
          onClick={session.requestRepair}
        >
          <Wrench {...icon} />
          {t('Починить в 1 клик')}
        </button>
      )}
    </div>
  );
}
