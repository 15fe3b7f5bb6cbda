/*
 * Hosts an app in a sandboxed iframe and swaps it for a fallback when the session reports a
 * reason. Each attempt creates one session, connects it to the container and iframe, and renders
 * from the state in `session.view`. Effects carry changes in both directions: theme, pick mode and
 * chat changes go to the session, while mode, first rendering and control functions go to the
 * parent. Callbacks and the session read the newest props through a ref, so a new render does not
 * restart the app.
 */
import { type RefObject, useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react';
import { detectSandboxLibs, type LibraryId } from '../../engine/sandbox/libraries';
import { findReachableUrl, getReachableUrl } from '../../engine/sandbox/reachableUrl';
import { useI18n } from '../../i18n/I18nProvider';
import { useStore } from '../../shell/kit/useStore';
import { usePageChat } from '../usePageChat';
import { AppError, FallbackBar, LiveBar } from './SandboxBars';
import { createSandboxPageUrl } from './sandboxOrigin';
import { createSandboxSession, type ProtocolVersion, type SandboxSession } from './sandboxSession';
import { watchTheme } from './sandboxTheme';
import type { LiveSandboxFrameProps, SandboxFrameProps } from './sandboxTypes';
import './SandboxHost.css';

/**
 * Gives the parent component functions that control the running app, through its props `onApi`
 * and `onApi78`. Passes null when the app stops.
 */
function useSandboxExports(
  session: SandboxSession,
  latest: RefObject<SandboxFrameProps>,
  libs: LibraryId[],
  isLive: boolean,
): void {
  // Also runs before the app is live and then passes null. The cleanup passes null on unmount and
  // before each rerun, so the parent does not keep functions of a stopped session. `caps` is
  // copied from the view when the effect runs, not followed afterwards.
  useEffect(() => {
    const notifyParent = (isAvailable: boolean) => {
      const { exportPng, snapshot, setPickMode, hydrate } = session;
      const api = { exportPng, snapshot, libs };
      const caps = [...session.view.get().caps];
      latest.current.onApi?.(isAvailable ? api : null);
      latest.current.onApi78?.(isAvailable ? { ...api, caps, setPickMode, hydrate } : null);
    };
    notifyParent(isLive);
    return () => notifyParent(false);
  }, [session, latest, libs, isLive]);
}

interface SandboxHostProps {
  protocolVersion: ProtocolVersion;
  props: SandboxFrameProps;
}

/**
 * The sandbox iframe with its status bars. `SandboxFrame` and `LiveSandboxFrame` use it with
 * different protocol versions.
 */
function SandboxHost(host: SandboxHostProps) {
  // Used as the key of the attempt. Going from 1 to 2 unmounts the old attempt with its session,
  // address and iframe, so a retry inherits no state.
  const [attempt, setAttempt] = useState(1);
  return <SandboxAttempt key={attempt} {...host} onRetry={() => setAttempt(attempt + 1)} />;
}

interface SandboxAttemptProps extends SandboxHostProps {
  onRetry: () => void;
}

function SandboxAttempt({ protocolVersion, props, onRetry }: SandboxAttemptProps) {
  const { t } = useI18n();
  // The session is created once but needs the props of the latest render. The layout effect has no
  // dependency list, so it updates the ref after each commit, and it stands before the effect that
  // connects the session.
  const latest = useRef(props);
  useLayoutEffect(() => {
    latest.current = props;
  });
  const chat = usePageChat();
  const isChatOpen = useRef(chat.isOpen);
  useLayoutEffect(() => {
    isChatOpen.current = chat.isOpen;
  });
  // The initializer function keeps one session for the whole attempt; the getters give it current
  // values without creating it again.
  const [session] = useState(() =>
    createSandboxSession(protocolVersion, {
      getProps: () => latest.current,
      isChatOpen: () => isChatOpen.current(),
    }),
  );
  // Kept in state so that `src` stays the same across renders. For "v3" the page is
  // "canvas.v3.html".
  const [frameUrl] = useState(() =>
    getReachableUrl(createSandboxPageUrl(`canvas.${protocolVersion}.html`)),
  );
  const mode = useStore(session.view, (view) => view.mode);
  const reason = useStore(session.view, (view) => view.reason);
  const height = useStore(session.view, (view) => view.height);
  const isRendered = useStore(session.view, (view) => view.isRendered);
  const blockedActionCount = useStore(session.view, (view) => view.blockedActionCount);
  const container = useRef<HTMLDivElement>(null);
  const frame = useRef<HTMLIFrameElement>(null);

  const { html, fallback, compactBar, fileName = 'tolva-app.html' } = props;
  const { sizing = 'fill', pickActive = false } = props;
  const title = props.title || t('HTML-страница');
  const libs = useMemo(() => detectSandboxLibs(html), [html]);
  const isLive = mode === 'live';

  // A layout effect runs before the iframe can load, so that no message of its page is missed.
  useLayoutEffect(() => {
    // With a reason there is no iframe to connect. When a reason appears, the function returned by
    // `connect` runs as the cleanup.
    if (reason || !container.current || !frame.current) return;
    return session.connect(container.current, frame.current);
  }, [session, reason]);
  useEffect(() => {
    if (reason) return;
    void findReachableUrl(frameUrl).then((url) => {
      // The search can end after the app has started or failed. Replacing the page is allowed only
      // while connecting, since a live app would lose its state.
      if (url === frameUrl || session.view.get().mode !== 'connecting') return;
      // A new `src` would add a step to the browser's history.
      frame.current?.contentWindow?.location.replace(url);
    });
  }, [session, reason, frameUrl]);
  useEffect(() => latest.current.onModeChange?.(mode, reason), [mode, reason]);
  // Depends on the flag alone, so a new `onRendered` function does not cause another call.
  useEffect(() => {
    if (isRendered) latest.current.onRendered?.();
  }, [isRendered]);
  useEffect(() => {
    if (isLive && container.current) return watchTheme(container.current, session.setTheme);
  }, [session, isLive]);
  useEffect(() => {
    // Sends the current value as soon as the app is live, even if it is false, and then each
    // change of the prop.
    if (isLive && protocolVersion === 'v3') session.setPickMode(pickActive);
  }, [session, isLive, protocolVersion, pickActive]);
  useSandboxExports(session, latest, libs, isLive);
  useEffect(() => chat.subscribe(session.handleChatChange), [chat.subscribe, session]);

  const download = { html, title, libs, fileName };
  // Stands after the hooks, because React needs them in the same order whether the iframe or the
  // fallback is shown.
  if (reason) {
    return (
      <div
        className={`sandbox-seq74 sandbox-seq74--fallback sandbox-seq74--${sizing}`}
        data-sandbox-seq74="fallback"
        data-sandbox-reason-seq74={reason}
        data-sandbox-seq77="fallback"
      >
        <FallbackBar reason={reason} download={download} onRetry={onRetry} />
        {fallback}
      </div>
    );
  }
  // False for "v2", and spreading false adds no attributes.
  const canvasAttributes = protocolVersion === 'v3' && {
    'data-sandbox-seq78': isLive ? 'v3' : 'connecting',
    'data-sandbox-pick-seq78': pickActive ? 'on' : 'off',
  };
  // Without `allow-same-origin` the page has an opaque origin, which cannot be named as a target.
  // The ping therefore goes to "*", and it contains nothing but its type.
  return (
    <div
      ref={container}
      className={`sandbox-seq74 sandbox-seq74--${sizing} is-${mode}`}
      data-sandbox-seq74={mode}
      data-sandbox-seq77={mode}
      data-sandbox-h-seq74={height}
      data-sandbox-libs-seq77={libs.join(',')}
      data-canvas-blocked-seq77={blockedActionCount || undefined}
      {...canvasAttributes}
    >
      <LiveBar session={session} isLive={isLive} download={compactBar ? null : download} />
      <AppError session={session} />
      <iframe
        ref={frame}
        className="sandbox-seq74__frame"
        data-sandbox-frame-seq74=""
        title={title}
        src={frameUrl}
        sandbox="allow-scripts"
        referrerPolicy="no-referrer"
        allow=""
        loading="eager"
        style={sizing === 'auto' ? { height } : undefined}
        onLoad={(event) =>
          event.currentTarget.contentWindow?.postMessage({ type: 'tolva-canvas:ping' }, '*')
        }
      />
    </div>
  );
}

/** Runs an app in the canvas, where it can also store state and the user can pick elements. */
export const SandboxFrame = (props: SandboxFrameProps) => (
  <SandboxHost protocolVersion="v3" props={props} />
);

/** Runs the app of an HTML card in the chat. */
export const LiveSandboxFrame = (props: LiveSandboxFrameProps) => (
  <SandboxHost protocolVersion="v2" props={props} />
);
