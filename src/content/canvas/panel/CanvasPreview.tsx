import { useMemo } from 'react';
import { useI18n } from '../../../i18n/I18nProvider';
import { useStore } from '../../../shell/kit/useStore';
import { SandboxFrame } from '../../sandbox/SandboxFrame';
import { StillFrame } from '../../sandbox/StillFrame';
import { artifactFileName, hasLiveScript } from '../artifacts';
import { withoutPolicy } from '../documentParts';
import { buildCanvasSrcdoc } from '../srcdoc';
import type { PanelParts } from './panelParts';

/** The artifact itself: apps run in the sandbox, everything else stands still in a frame here. */
export function CanvasPreview({ facts, session }: PanelParts) {
  const { t } = useI18n();
  const pictureFrame = useStore(session.view, (view) => view.pictureFrame);
  const isPickable = useStore(session.view, (view) => view.isPickable);
  const isPicking = useStore(session.view, (view) => view.isPicking);
  const { artifact, title, drawing, hasDrawingFailed, stateKey } = facts;
  const { id, kind, code, version } = artifact;
  const page = useMemo(() => buildCanvasSrcdoc(kind, code, drawing ?? ''), [kind, code, drawing]);
  const isLive = useMemo(() => kind === 'html' && hasLiveScript(code), [kind, code]);

  if (kind === 'mermaid' && !drawing) {
    return (
      <p className="canvas-seq70__status" role="status">
        {hasDrawingFailed ? t('Не получилось нарисовать — код на вкладке «Код»') : t('Рисую…')}
      </p>
    );
  }
  const still = (
    <StillFrame
      key={id}
      className="canvas-seq70__frame"
      data-canvas-frame-seq70=""
      title={title}
      srcDoc={page}
      sandbox="allow-scripts"
    />
  );
  const isPicked = kind === 'html' && isPickable && pictureFrame === 0;
  if (!isLive && !isPicked && pictureFrame === 0) return still;
  return (
    <SandboxFrame
      key={`${id} ${pictureFrame}`}
      // The sandbox has a policy of its own; the page's would keep out what takes the picture.
      html={isLive || isPicked ? code : withoutPolicy(page)}
      title={title}
      fileName={artifactFileName(artifact)}
      version={version}
      artifactId={id}
      compactBar
      stateKey={stateKey}
      pickActive={isPicking}
      onPicked={session.hearPicked}
      onModeChange={session.hearMode}
      onApi78={session.hearApp}
      fallback={still}
    />
  );
}
