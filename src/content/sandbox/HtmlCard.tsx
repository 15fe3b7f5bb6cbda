import { AppWindow, Play } from 'lucide-react';
import { type CSSProperties, useMemo, useRef, useState } from 'react';
import type { HtmlArtifact } from '../../engine/records/types';
import { useI18n } from '../../i18n/I18nProvider';
import { hasLiveScript } from '../canvas/artifacts';
import { OpenInCanvasButton } from '../canvas/OpenInCanvasButton';
import { fitsCard } from './fitsCard';
import { HtmlCardLinks } from './HtmlCardLinks';
import { htmlCardHeight } from './htmlCardHeight';
import { htmlTextExtract } from './htmlSnapshot';
import { LiveSandboxFrame } from './LiveSandboxFrame';
import { PageState } from './PageState';
import { StillFrame } from './StillFrame';
import type { SandboxMode } from './types';
import { useStillCopy } from './useStillCopy';
import './htmlCard.css';

interface HtmlCardProps {
  payload: HtmlArtifact;
  kind?: 'html' | 'svg';
  /** Of the still page, as a style. */
  height?: string;
}

/** A page that a bot made for the user: a still copy, until the user lets it run. */
export function HtmlCard({ payload, kind = 'html', height: shownHeight }: HtmlCardProps) {
  const { t } = useI18n();
  const frame = useRef<HTMLIFrameElement>(null);
  /** The height from which on the page runs; null while it stands still. */
  const [runsFrom, setRunsFrom] = useState<number | null>(null);
  const isRunning = runsFrom !== null;
  const [mode, setMode] = useState<SandboxMode>('connecting');
  const [isDrawn, setDrawn] = useState(false);
  const { html } = payload;
  const isTooLarge = useMemo(() => !fitsCard(html), [html]);
  const copy = useStillCopy(html);
  const text = useMemo(() => (isTooLarge ? htmlTextExtract(html) : ''), [html, isTooLarge]);
  const isRunnable = useMemo(() => !isTooLarge && hasLiveScript(html), [html, isTooLarge]);
  const height = htmlCardHeight(payload);
  const title = payload.title || t('Интерактивная HTML-карточка');

  const subtitle = isTooLarge
    ? t('HTML слишком большой · безопасный текст')
    : isRunning && mode !== 'fallback'
      ? t('Живой режим · изолированная песочница')
      : t('Статичный HTML · скрипты и переходы отключены');
  const still = (
    <StillFrame
      ref={frame}
      className="show-html-471__frame"
      title={title}
      srcDoc={copy.srcDoc}
      inert={isRunning && mode !== 'fallback'}
      style={{ height: shownHeight ?? height }}
    />
  );
  return (
    <section
      className="show-html-471"
      style={{ '--least-height': `${runsFrom}px` } as CSSProperties}
      data-html-mode={isTooLarge ? 'text-fallback' : 'static-sandbox'}
      aria-label={title}
    >
      <header className="show-html-471__head">
        <AppWindow size={18} strokeWidth={1.75} aria-hidden />
        <span className="show-html-471__names">
          <strong>{title}</strong>
          <PageState>{subtitle}</PageState>
        </span>
        <span className="show-html-471__tools">
          {isRunnable && !isRunning && (
            <button
              type="button"
              className="sandbox-seq74__run"
              data-sandbox-run-seq74=""
              onClick={() => setRunsFrom(frame.current?.offsetHeight || height)}
            >
              <Play size={16} strokeWidth={1.75} aria-hidden />
              {t('Запустить')}
            </button>
          )}
          <OpenInCanvasButton kind={kind} code={html} title={payload.title} />
        </span>
      </header>
      {isTooLarge && (
        // biome-ignore lint/a11y/noNoninteractiveTabindex: it scrolls, which the keyboard must reach
        <pre className="show-html-471__text" tabIndex={0}>
          {text || t('У этой HTML-карточки нет текстового описания.')}
        </pre>
      )}
      {isRunning && (
        <LiveSandboxFrame
          html={html}
          title={payload.title}
          sizing="auto"
          initialHeight={runsFrom}
          maxHeight={720}
          onModeChange={setMode}
          onDrawn={() => setDrawn(true)}
          fallback={still}
        />
      )}
      {/* It lies over the running page until that is drawn, so that nothing flickers. */}
      {!isTooLarge && !isDrawn && mode !== 'fallback' && still}
      <HtmlCardLinks links={copy.links} />
    </section>
  );
}
