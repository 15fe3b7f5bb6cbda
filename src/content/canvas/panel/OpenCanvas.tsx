import { useLayoutEffect, useMemo, useRef, useState } from 'react';
import { useI18n } from '../../../i18n/I18nProvider';
import { useBack } from '../../../shell/kit/useBack';
import { useTransientValue } from '../../../shell/kit/useTransientValue';
import { findAppKey } from '../../sandbox/appKeys';
import { accountStateKey } from '../../sandbox/stateStore';
import { type CanvasArtifact, defaultArtifactTitle } from '../artifacts';
import type { CanvasPanelProps } from '../CanvasPanel';
import { getSubject, groupVersions } from '../versions/groupVersions';
import { CanvasActions } from './CanvasActions';
import { CanvasBody } from './CanvasBody';
import { CanvasNotices } from './CanvasNotices';
import { CanvasTabs } from './CanvasTabs';
import { CanvasVersions } from './CanvasVersions';
import { FocusTrapEdge } from './FocusTrapEdge';
import { PreviewWidthSwitch } from './PreviewWidthSwitch';
import type { PanelContext } from './panelContext';
import type { PanelProps } from './panelProps';
import { ResizeHandle } from './ResizeHandle';
import { useCanvasKeys } from './useCanvasKeys';
import { useMermaidSvg } from './useMermaidSvg';

import { usePanelSession } from './usePanelSession';
import { usePreviewWidth } from './usePreviewWidth';
import './canvas.css';
import './header.css';

export function OpenCanvas(props: CanvasPanelProps & { artifact: CanvasArtifact }) {
  const { artifact, state, dispatch, mobile, width, threadKey = 'none', accountId = null } = props;
  const { t } = useI18n();
  const panel = useRef<HTMLDivElement>(null);
  const closeButton = useRef<HTMLButtonElement>(null);
  const [isDiffShown, setDiffShown] = useState(false);
  const [isDragging, setDragging] = useState(false);
  const [previewWidth, setPreviewWidth] = usePreviewWidth();
  const [notice, notify] = useTransientValue<string>(4500);
  const diagram = useMermaidSvg(artifact.kind === 'mermaid' ? artifact.code : null);
  const { artifacts } = state;
  const appKey = useMemo(
    () => findAppKey({ threadKey, accountId, artifact, artifacts }),
    [threadKey, accountId, artifact, artifacts],
  );

  const context: PanelContext = {
    artifact,
    title: artifact.title || defaultArtifactTitle(artifact),
    diagramSvg: diagram.svg,
    hasDiagramFailed: diagram.hasFailed,
    appKey,
    stateKey: accountStateKey(accountId, appKey),
    accountId,
    isSheet: mobile,
    dispatch,
    notify,
    showPreview: () => {
      setDiffShown(false);
      dispatch({ type: 'tab', tab: 'preview' });
    },
  };
  const session = usePanelSession(context);
  const panelProps: PanelProps = { state, context, session, isDiffShown, setDiffShown };

  const close = () => dispatch({ type: 'close' });
  useCanvasKeys(panel, close);
  useBack(close);
  useLayoutEffect(() => {
    if (mobile) closeButton.current?.focus();
  }, [mobile]);

  const hasVersions = artifacts.length > 1;
  const subject = useMemo(
    () => (groupVersions(artifacts).length > 1 ? getSubject(artifact) : ''),
    [artifact, artifacts],
  );
  const isPreview = state.tab === 'preview' && !isDiffShown;
  const isPhoneWide = isPreview && previewWidth === 'mobile';
  const className = [
    'canvas-seq70',
    mobile && 'canvas-seq70--sheet',
    state.expanded && 'canvas-seq70--expanded',
    isDragging && 'canvas-seq70--dragging',
  ];
  const kind = mobile ? { role: 'dialog', 'aria-modal': true } : { role: 'complementary' };
  return (
    <div
      ref={panel}
      className={className.filter(Boolean).join(' ')}
      {...{ ...kind, 'aria-label': t('Холст') }}
      data-canvas-seq70={artifact.kind}
      data-canvas-tab-seq70={state.tab}
      data-canvas-version-seq70={`${state.index + 1}/${state.artifacts.length}`}
    >
      {mobile && <FocusTrapEdge target="last" />}
      {!mobile && !state.expanded && (
        <ResizeHandle
          width={width}
          onResize={props.onResize}
          onResizeEnd={props.onResizeEnd}
          onDragging={setDragging}
        />
      )}
      <header className="canvas-seq70__head">
        <div className="canvas-seq70__names">
          <div className="canvas-seq70__what">
            <h2 className="canvas-seq70__title" title={context.title}>
              {context.title}
            </h2>
            {subject && subject !== context.title && <small title={subject}>{subject}</small>}
          </div>
          {hasVersions && (
            <CanvasVersions
              key={`${threadKey}:${artifact.kind}`}
              panelProps={panelProps}
              threadKey={threadKey}
            />
          )}
        </div>
        <div className="canvas-seq70__tools">
          <CanvasTabs {...panelProps} />
          <div className="canvas-seq70__actions">
            {isPreview && <PreviewWidthSwitch value={previewWidth} onChange={setPreviewWidth} />}
            <span className="canvas-seq70__break" />
            <CanvasActions panelProps={panelProps} closeButton={closeButton} />
          </div>
        </div>
      </header>
      <CanvasNotices panelProps={panelProps} notice={notice} />
      <div
        className={`canvas-seq70__body${isPhoneWide ? ' canvas-seq77__body--mobile' : ''}`}
        data-canvas-viewport-seq77={previewWidth}
      >
        <CanvasBody {...panelProps} />
      </div>
      {mobile && <FocusTrapEdge target="first" />}
    </div>
  );
}
