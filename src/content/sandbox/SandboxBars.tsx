/*
 * Draws the strips around a sandboxed app: one while it starts or runs, one that replaces it when
 * a static copy is shown, and one for errors of the app itself. The live strip and the error strip
 * read their notices from `session.view`, so the session decides when these come and go. The
 * fallback strip depends on props alone and hands a retry back to its parent. Both bars share one
 * download button, which keeps the progress and result of a save in its own state.
 */
import {
  Check,
  Download as DownloadIcon,
  LoaderCircle,
  RotateCw,
  Send,
  Wrench,
  Zap,
} from 'lucide-react';
import { useState } from 'react';
import type { LibraryId } from '../../engine/sandbox/libraries';
import { useI18n } from '../../i18n/I18nProvider';
import { useStore } from '../../shell/kit/useStore';
import { exportOfflineHtml } from '../canvas/exportOfflineHtml';
import type { SandboxSession } from './sandboxSession';
import type { FallbackReason } from './sandboxTypes';

interface AppDownload {
  html: string;
  title: string;
  /**
   * Passed to the export together with the HTML; the export answers with how many libraries are
   * missing from the file.
   */
  libs: LibraryId[];
  fileName: string;
}

/**
 * Saves the app as one HTML file. Shows a notice if libraries could not be included in the file.
 */
function DownloadButton({ download }: { download: AppDownload }) {
  const { t } = useI18n();
  const [isSaving, setIsSaving] = useState(false);
  const [missing, setMissing] = useState(0);

  // Clears the count of an earlier save first, so that its notice does not stay up during the new
  // one. A rejected export becomes null, so the lines after the await still run and the button is
  // enabled again.
  async function save() {
    setIsSaving(true);
    setMissing(0);
    const { fileName, html, title, libs } = download;
    const result = await exportOfflineHtml(fileName, html, title, libs).catch(() => null);
    setIsSaving(false);
    setMissing(result?.missing ?? 0);
  }

  return (
    <>
      <button
        type="button"
        className="sandbox-seq74__btn"
        data-sandbox-download-seq74=""
        disabled={isSaving}
        onClick={save}
      >
        <DownloadIcon size={16} strokeWidth={1.75} aria-hidden />
        {t('Скачать .html')}
      </button>
      {missing > 0 && (
        <span className="sandbox-seq74__saved" role="status">
          {t(
            'Файл сохранён без сети; не вшито библиотек: {value0} — эти части в файле не заработают',
            { value0: missing },
          )}
        </span>
      )}
    </>
  );
}

/**
 * The icons stand next to a text that says the same, so screen readers skip them.
 */
const iconProps = { size: 16, strokeWidth: 1.75, 'aria-hidden': true } as const;

interface LiveBarProps {
  session: SandboxSession;
  /**
   * False while the app is starting. It changes the icon and the state text; the two notices do
   * not depend on it.
   */
  isLive: boolean;
  /** Null if the bar is too narrow for the button. */
  download: AppDownload | null;
}

export function LiveBar({ session, isLive, download }: LiveBarProps) {
  const { t } = useI18n();
  const sentLabel = useStore(session.view, (view) => view.sentLabel);
  const isBlockedByOtherChat = useStore(session.view, (view) => view.isBlockedByOtherChat);
  return (
    <div className="sandbox-seq74__bar sandbox-seq74__bar--live" data-sandbox-live-seq74="">
      <span className="sandbox-seq74__state">
        {isLive ? (
          <Zap {...iconProps} />
        ) : (
          <LoaderCircle {...iconProps} className="sandbox-seq74__spin" />
        )}
        {isLive ? t('Живой режим · изолированная песочница') : t('Запускаю приложение…')}
      </span>
      {sentLabel && (
        <span className="canvas-seq77__sent" role="status" data-canvas-sent-seq77="">
          <Send {...iconProps} />
          {t('Отправлено из Canvas: {value0}', { value0: sentLabel })}
        </span>
      )}
      {isBlockedByOtherChat && (
        <span className="canvas-seq77__sent is-kept-back" role="status">
          {t('Страница из другого чата. Откройте его, чтобы отправить.')}
        </span>
      )}
      {download && <DownloadButton download={download} />}
    </div>
  );
}

/**
 * The texts are the keys that `t` looks up at render time, so they stay untranslated here. The
 * `Record` type makes a new `FallbackReason` without a text a type error.
 */
const reasons: Record<FallbackReason, string> = {
  offline: 'Нет сети — показана безопасная копия без скриптов.',
  'too-large': 'Приложение слишком большое для живого режима — показана безопасная копия.',
  timeout: 'Живой режим сейчас недоступен — показана безопасная копия без скриптов.',
};

interface FallbackBarProps {
  reason: FallbackReason;
  download: AppDownload;
  onRetry: () => void;
}

/**
 * A retry is offered after `offline` and `timeout`, because both conditions can pass. The same
 * HTML would be too large again, so `too-large` gets no retry button.
 */
export function FallbackBar({ reason, download, onRetry }: FallbackBarProps) {
  const { t } = useI18n();
  return (
    <div className="sandbox-seq74__bar" role="note" data-sandbox-note-seq74="">
      <span className="sandbox-seq74__state">{t(reasons[reason])}</span>
      {reason !== 'too-large' && (
        <button type="button" className="sandbox-seq74__btn" onClick={onRetry}>
          <RotateCw {...iconProps} />
          {t('Повторить')}
        </button>
      )}
      <DownloadButton download={download} />
    </div>
  );
}

/** Shows an error in the app and a button that asks the bot to fix it. */
export function AppError({ session }: { session: SandboxSession }) {
  const { t } = useI18n();
  const error = useStore(session.view, (view) => view.error);
  // While this is true, the confirmation takes the place of the button, so a second request cannot
  // be sent from here. If the session resets it, the button returns.
  const isFixRequested = useStore(session.view, (view) => view.isFixRequested);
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
      {isFixRequested ? (
        <span className="canvas-seq77__healed" data-canvas-healed-seq77="">
          <Check {...iconProps} />
          {t('Запрос на починку отправлен')}
        </span>
      ) : (
        <button
          type="button"
          className="canvas-seq77__heal"
          data-canvas-heal-seq77=""
          onClick={session.requestRepair}
        >
          <Wrench {...iconProps} />
          {t('Починить в 1 клик')}
        </button>
      )}
    </div>
  );
}
