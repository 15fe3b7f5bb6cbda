/*
 * Shows a page as a static copy, as a running app or, when it is too large, as plain text. The
 * size is checked first, since it decides whether there is a copy, a list of links and a Run
 * button at all. A click on Run sets the running height, which mounts the live frame; that frame
 * then reports its mode and its first rendering, and both decide where the static copy appears.
 * The links come from the static copy and stay below the page while it runs.
 */
import { AppWindow, Link2, Play, TriangleAlert } from 'lucide-react';
import { type CSSProperties, useEffect, useMemo, useRef, useState } from 'react';
import type { HtmlArtifact } from '../../engine/records/types';
import { findReachableUrl } from '../../engine/sandbox/reachableUrl';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { hasLiveScript } from '../canvas/artifacts';
import { OpenInCanvasButton } from '../canvas/OpenInCanvasButton';
import { fitsCard } from './fitsCard';
import { htmlCardHeight } from './htmlCardHeight';
import {
  type HtmlSnapshot,
  htmlTextExtract,
  httpsLinkOrNull,
  sanitizeHtmlSnapshot,
} from './htmlSnapshot';
import { PageStatus } from './PageStatus';
import { LiveSandboxFrame } from './SandboxHost';
import { StaticFrame } from './StaticFrame';
import { SANDBOX_ORIGIN } from './sandboxOrigin';
import { usePageTheme } from './sandboxTheme';
import type { SandboxMode } from './sandboxTypes';
import './HtmlCard.css';

/** The links of a static page. A click shows the URL first, and the user confirms it. */
function HtmlCardLinks({ links }: { links: string[] }) {
  const { t } = useI18n();
  // The address that waits for confirmation; null while no question is shown.
  const [pendingLink, setPendingLink] = useState<string | null>(null);
  // This return must stay below the hooks, because React needs the same hooks in the same order on
  // each render.
  if (links.length === 0) return null;

  function open() {
    // The address is checked again at the moment of opening, and a null result opens nothing. The
    // question closes in both cases.
    const url = httpsLinkOrNull(pendingLink);
    if (url) window.open(url, '_blank', 'noopener,noreferrer');
    setPendingLink(null);
  }

  return (
    <>
      <fieldset className="show-html-471__links">
        <legend>{t('Ссылки из HTML')}</legend>
        {links.map((link) => (
          <button key={link} type="button" onClick={() => setPendingLink(link)}>
            <Link2 size={14} strokeWidth={1.75} aria-hidden />
            <span>{link}</span>
          </button>
        ))}
      </fieldset>
      {pendingLink && (
        <div className="show-html-471__link" role="status">
          <TriangleAlert size={18} strokeWidth={1.75} aria-hidden />
          <span>
            {t('HTML просит открыть внешнюю ссылку. Проверьте адрес перед переходом.')}
            <code>{pendingLink}</code>
          </span>
          <Button size="sm" onClick={open}>
            {t('Открыть HTTPS-ссылку')}
          </Button>
          <Button size="sm" variant="ghost" onClick={() => setPendingLink(null)}>
            {t('Отмена')}
          </Button>
        </div>
      )}
    </>
  );
}

/**
 * Stands in for the copy of a page that is too large. Its empty list also hides the links.
 */
const emptySnapshot: HtmlSnapshot = { srcDoc: '', links: [] };

/** Returns the static copy of a page in the current theme. */
function useStaticCopy(html: string, isRunnable: boolean): HtmlSnapshot {
  // The theme is part of the copy, so a change of theme builds a new one.
  const theme = usePageTheme();
  return useMemo(
    () => (fitsCard(html) ? sanitizeHtmlSnapshot(html, theme, isRunnable) : emptySnapshot),
    [html, theme, isRunnable],
  );
}

interface HtmlCardProps {
  payload: HtmlArtifact;
  /**
   * Only passed on to the canvas button; the card itself treats both kinds alike.
   */
  kind?: 'html' | 'svg';
  /** The CSS height of the static page. */
  height?: string;
}

/**
 * Shows a page that a bot has created. It is a static copy without scripts until the user starts
 * it.
 */
export function HtmlCard({ payload, kind = 'html', height: shownHeight }: HtmlCardProps) {
  const { t } = useI18n();
  const frame = useRef<HTMLIFrameElement>(null);
  /** The minimum height of the running page in pixels. Null while the page is static. */
  const [runningHeight, setRunningHeight] = useState<number | null>(null);
  // One state holds both facts, so a running page cannot lack its height. Nothing here sets it
  // back to null, so a started page does not return to the state before the start.
  const isRunning = runningHeight !== null;
  // Reported by the live frame. In the mode "fallback" the card describes itself as static again
  // and leaves the static copy to that frame.
  const [mode, setMode] = useState<SandboxMode>('connecting');
  const [isRendered, setRendered] = useState(false);
  const { html } = payload;
  // Size is tested before the text and script checks below: a page that is too large yields only
  // its text, and one that fits is searched for scripts. Each result is kept until the HTML
  // changes, so other renders do not scan the page again.
  const isTooLarge = useMemo(() => !fitsCard(html), [html]);
  const text = useMemo(() => (isTooLarge ? htmlTextExtract(html) : ''), [html, isTooLarge]);
  const isRunnable = useMemo(() => !isTooLarge && hasLiveScript(html), [html, isTooLarge]);
  const staticCopy = useStaticCopy(html, isRunnable);
  useEffect(() => {
    // Finds the host name before the user starts the page, which has little time to respond.
    if (isRunnable) void findReachableUrl(SANDBOX_ORIGIN);
  }, [isRunnable]);
  // Used for the static frame unless the caller gives a CSS height, and as the starting height of
  // the running page if the frame cannot be measured.
  const height = htmlCardHeight(payload);
  // An empty title gets the general name as well. The canvas button and the live frame receive the
  // title of the payload without this replacement.
  const title = payload.title || t('Интерактивная HTML-карточка');

  // The order matters: a page that is too large is described as text before the mode is
  // considered, and a running page whose mode is "fallback" is described as static.
  const subtitle = isTooLarge
    ? t('HTML слишком большой · безопасный текст')
    : isRunning && mode !== 'fallback'
      ? t('Живой режим · изолированная песочница')
      : t('Статичный HTML · скрипты и переходы отключены');
  // One element serves two places: as a cover over the running page until that has rendered, and
  // as the fallback of the live frame. The cover is left out in the mode "fallback", so the copy
  // does not appear twice. While it covers a running page it is inert, so it takes neither clicks
  // nor focus. Its ref lets the Run button measure the height on screen, and the live page starts
  // with that height instead of making the card jump.
  const staticFrame = (
    <StaticFrame
      ref={frame}
      className="show-html-471__frame"
      title={title}
      srcDoc={staticCopy.srcDoc}
      inert={isRunning && mode !== 'fallback'}
      style={{ height: shownHeight ?? height }}
    />
  );
  // The attribute data-html-mode tells only text from a page; it does not change when the page
  // starts.
  return (
    <section
      className="show-html-471"
      style={{ '--least-height': `${runningHeight}px` } as CSSProperties}
      data-html-mode={isTooLarge ? 'text-fallback' : 'static-sandbox'}
      aria-label={title}
    >
      <header className="show-html-471__head">
        <AppWindow size={18} strokeWidth={1.75} aria-hidden />
        <span className="show-html-471__names">
          <strong>{title}</strong>
          <PageStatus>{subtitle}</PageStatus>
        </span>
        <span className="show-html-471__tools">
          {isRunnable && !isRunning && (
            <button
              type="button"
              className="sandbox-seq74__run"
              data-sandbox-run-seq74=""
              onClick={() => setRunningHeight(frame.current?.offsetHeight || height)}
            >
              <Play size={16} strokeWidth={1.75} aria-hidden />
              {t('Запустить')}
            </button>
          )}
          <OpenInCanvasButton kind={kind} code={html} title={payload.title} />
        </span>
      </header>
      {isTooLarge && (
        // biome-ignore lint/a11y/noNoninteractiveTabindex: a scrolling area must be reachable by keyboard
        <pre className="show-html-471__text" tabIndex={0}>
          {text || t('У этой HTML-карточки нет текстового описания.')}
        </pre>
      )}
      {isRunning && (
        <LiveSandboxFrame
          html={html}
          title={payload.title}
          sizing="auto"
          initialHeight={runningHeight}
          maxHeight={720}
          onModeChange={setMode}
          onRendered={() => setRendered(true)}
          fallback={staticFrame}
        />
      )}
      {/* The static copy covers the running page until that has rendered, which prevents flickering. */}
      {!isTooLarge && !isRendered && mode !== 'fallback' && staticFrame}
      <HtmlCardLinks links={staticCopy.links} />
    </section>
  );
}
