/*
 * Assembles the open canvas from its header, notices and body, either as a panel beside the chat
 * or as a modal sheet on mobile. On each render it gathers the artifact, the derived keys and the
 * callbacks in a context, creates the session from it and passes both to the parts as
 * `panelProps`. The tab, the index and the expanded flag come from the caller's state and change
 * through `dispatch`. The diff flag, the drag flag and the preview width are kept here.
 */
import { useLayoutEffect, useMemo, useRef, useState } from 'react';
import { useI18n } from '../../../i18n/I18nProvider';
import { useBack } from '../../../shell/kit/useBack';
import { useTransientValue } from '../../../shell/kit/useTransientValue';
import { CodeBlock } from '../../code/CodeBlock';
import { findAppKey } from '../../sandbox/appKeys';
import { accountStateKey } from '../../sandbox/stateStore';
import { type CanvasArtifact, defaultArtifactTitle } from '../artifacts';
import type { CanvasPanelProps } from '../CanvasPanel';
import { DiffView } from '../versions/DiffView';
import { getSubject, groupVersions } from '../versions/groupVersions';
import { CanvasActions } from './CanvasActions';
import { CanvasNotices } from './CanvasNotices';
import { CanvasPreview } from './CanvasPreview';
import { CanvasTabs } from './CanvasTabs';
import { CanvasVersions } from './CanvasVersions';
import { PreviewWidthSwitch, usePreviewWidth } from './PreviewWidthSwitch';
import type { PanelContext, PanelProps } from './panelContext';
import { usePanelSession } from './panelSession';
import { ResizeHandle } from './ResizeHandle';
import { useCanvasKeys } from './useCanvasKeys';
import { useMermaidSvg } from './useMermaidSvg';
import './OpenCanvas.css';
import './header.css';

/**
 * Lists what can be a stop for the focus. Disabled buttons are left out, because focusing them has
 * no effect.
 */
const focusableElements = 'button:enabled, select, input, iframe, pre[tabindex]';

interface FocusTrapEdgeProps {
  /** Which element of the sheet gets the focus when the user reaches this edge with the Tab key. */
  target: 'first' | 'last';
}

/**
 * An invisible element at the start or end of the sheet that keeps the keyboard focus inside. A
 * `keydown` handler is not enough, because the iframe of an app does not forward its key events.
 */
function FocusTrapEdge({ target }: FocusTrapEdgeProps) {
  // The edge is a `span`, which the selector does not match, so it cannot pick itself as the
  // target.
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the element only passes on the focus
    <span
      // biome-ignore lint/a11y/noNoninteractiveTabindex: the element only receives the focus to pass it on
      tabIndex={0}
      onFocus={({ currentTarget }) => {
        // Searches the whole sheet, since the edge is its direct child. In a browser without
        // `checkVisibility` the result is undefined, which counts as visible.
        const elements = [
          ...(currentTarget.parentElement?.querySelectorAll<HTMLElement>(focusableElements) ?? []),
        ].filter((stop) => stop.checkVisibility?.() !== false);
        // If no element is left, `at` returns undefined and the focus stays on the edge.
        elements.at(target === 'first' ? 0 : -1)?.focus();
      }}
    />
  );
}

function CanvasBody(panelProps: PanelProps) {
  const { state, context, isDiffShown } = panelProps;
  // The diff wins over the tab, whose value is kept for when the diff is closed.
  if (isDiffShown) return <DiffView artifacts={state.artifacts} index={state.index} />;
  if (state.tab === 'preview') return <CanvasPreview {...panelProps} />;
  // Tables have no language of their own here and are shown as Markdown.
  const { kind, code } = context.artifact;
  return (
    <div className="canvas-seq70__code" data-canvas-code-seq70="">
      <CodeBlock code={code} lang={kind === 'table' ? 'markdown' : kind} />
    </div>
  );
}

export function OpenCanvas(props: CanvasPanelProps & { artifact: CanvasArtifact }) {
  // Without a thread, `none` is the key under which pins are stored and the app key is looked up.
  const { artifact, state, dispatch, mobile, width, threadKey = 'none', accountId = null } = props;
  const { t } = useI18n();
  const panel = useRef<HTMLDivElement>(null);
  const closeButton = useRef<HTMLButtonElement>(null);
  // Kept apart from `state.tab`, so whatever should show a tab must also clear this flag.
  const [isDiffShown, setDiffShown] = useState(false);
  const [isDragging, setDragging] = useState(false);
  const [previewWidth, setPreviewWidth] = usePreviewWidth();
  const [notice, notify] = useTransientValue<string>(4500);
  // Hooks cannot be called conditionally, so the other kinds pass null instead of skipping the
  // call.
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
    // The diff would cover the preview whatever the tab is, so it is closed as well. The element
    // picker calls this before it starts, because the user needs to see the page to click on it.
    showPreview: () => {
      setDiffShown(false);
      dispatch({ type: 'tab', tab: 'preview' });
    },
  };
  // The order is fixed: the session needs the context, and `panelProps` needs the session.
  const session = usePanelSession(context);
  const panelProps: PanelProps = { state, context, session, isDiffShown, setDiffShown };

  // Shared by the keyboard and the back action, so both close the canvas in the same way as its
  // close button.
  const close = () => dispatch({ type: 'close' });
  useCanvasKeys(panel, close);
  useBack(close);
  // Moves the focus into the sheet before the browser paints. Beside the chat it stays where it
  // is, so the user can go on typing.
  useLayoutEffect(() => {
    if (mobile) closeButton.current?.focus();
  }, [mobile]);

  const hasVersions = artifacts.length > 1;
  // The subject is needed only if the artifacts form more than one group. With a single group it
  // is empty, and the header leaves it out.
  const subject = useMemo(
    () => (groupVersions(artifacts).length > 1 ? getSubject(artifact) : ''),
    [artifact, artifacts],
  );
  const isPreview = state.tab === 'preview' && !isDiffShown;
  // The stored choice of phone width has no effect on the code and the diff, which keep the full
  // width.
  const isPhoneWide = isPreview && previewWidth === 'mobile';
  // Conditions that do not hold leave `false` or another falsy value in the list, which is
  // filtered out before joining.
  const className = [
    'canvas-seq70',
    mobile && 'canvas-seq70--sheet',
    state.expanded && 'canvas-seq70--expanded',
    isDragging && 'canvas-seq70--dragging',
  ];
  // A sheet is announced as a modal dialog, a panel beside the chat as a complementary landmark.
  const kind = mobile ? { role: 'dialog', 'aria-modal': true } : { role: 'complementary' };
  // The edges cross over: Shift+Tab from the first element reaches the leading edge and goes on to
  // the last one, and Tab from the last returns to the first. The key of `CanvasVersions` changes
  // with the thread and the kind, which makes it read the pin again. The version attribute counts
  // from 1, so index 0 of 3 gives `1/3`.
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
