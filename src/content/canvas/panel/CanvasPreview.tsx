/*
 * Decides whether the artifact appears as a status text, in a static frame or in the sandbox. The
 * page is built from the kind, the code and the diagram. The sandbox takes over for HTML with a
 * live script, for picking an element and for a screenshot, and it reports back through the
 * session's handlers.
 */
import { useEffect, useMemo } from 'react';
import { useI18n } from '../../../i18n/I18nProvider';
import { useStore } from '../../../shell/kit/useStore';
import { SandboxFrame } from '../../sandbox/SandboxHost';
import { StaticFrame } from '../../sandbox/StaticFrame';
import { artifactFileName, hasLiveScript } from '../artifacts';
import { removeContentPolicy } from '../htmlDocument';
import { buildCanvasSrcdoc } from '../srcdoc';
import type { PanelProps } from './panelContext';

/** Renders the artifact. Apps run in the sandbox, everything else is shown in a static frame. */
export function CanvasPreview({ context, session }: PanelProps) {
  const { t } = useI18n();
  const screenshotFrame = useStore(session.view, (view) => view.screenshotFrame);
  const isPickable = useStore(session.view, (view) => view.isPickable);
  const isPicking = useStore(session.view, (view) => view.isPicking);
  const { artifact, title, diagramSvg, hasDiagramFailed, stateKey } = context;
  const { id, kind, code, version } = artifact;
  const page = useMemo(
    () => buildCanvasSrcdoc(kind, code, diagramSvg ?? ''),
    [kind, code, diagramSvg],
  );
  const isLive = useMemo(() => kind === 'html' && hasLiveScript(code), [kind, code]);
  // The effect only returns the handler as its cleanup, so the session is told when the preview
  // unmounts, for example on a switch to the code tab.
  useEffect(() => session.handlePreviewClose, [session]);

  // A diagram has no page until its SVG exists. This return has to stay below the hooks, which
  // must run in the same order on every render.
  if (kind === 'mermaid' && !diagramSvg) {
    return (
      <p className="canvas-seq70__status" role="status">
        {hasDiagramFailed ? t('Не получилось нарисовать — код на вкладке «Код»') : t('Рисую…')}
      </p>
    );
  }
  // Also serves as the fallback of the sandbox below. The key gives another artifact a new frame.
  const staticFrame = (
    <StaticFrame
      key={id}
      className="canvas-seq70__frame"
      data-canvas-frame-seq70=""
      title={title}
      srcDoc={page}
      sandbox="allow-scripts"
    />
  );
  // A `screenshotFrame` other than 0 asks for a screenshot and takes precedence over pick mode.
  const isPickMode = kind === 'html' && isPickable && screenshotFrame === 0;
  if (!isLive && !isPickMode && screenshotFrame === 0) return staticFrame;
  // The key contains `screenshotFrame`, so a change from 0 to 1 mounts a new sandbox even though
  // the artifact is the same.
  return (
    <SandboxFrame
      key={`${id} ${screenshotFrame}`}
      // Removes the content security policy of a static page, because it would block the script
      // that takes the screenshot. The sandbox sets its own policy.
      html={isLive || isPickMode ? code : removeContentPolicy(page)}
      title={title}
      fileName={artifactFileName(artifact)}
      version={version}
      artifactId={id}
      compactBar
      stateKey={stateKey}
      pickActive={isPicking}
      onPicked={session.handlePicked}
      onModeChange={session.handleModeChange}
      onApi78={session.handleAppChange}
      fallback={staticFrame}
    />
  );
}
