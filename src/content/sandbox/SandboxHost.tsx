import { useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react';
import { detectSandboxLibs } from '../../engine/sandbox/libraries';
import { useI18n } from '../../i18n/I18nProvider';
import { useStore } from '../../shell/kit/useStore';
import { usePageChat } from '../pageChat';
import { sandboxPageAddress } from './origin';
import { AppError, FallbackBar, LiveBar } from './SandboxBars';
import { createSandboxSession, type Generation } from './sandboxSession';
import { watchTheme } from './theme';
import type { SandboxFrameProps } from './types';
import { useSandboxExports } from './useSandboxExports';
import './sandbox.css';

interface SandboxHostProps {
  generation: Generation;
  props: SandboxFrameProps;
}

/** The frame with its bars; `SandboxFrame` and `LiveSandboxFrame` are its two generations. */
export function SandboxHost(host: SandboxHostProps) {
  const [attempt, setAttempt] = useState(1);
  return <Attempt key={attempt} {...host} onRetry={() => setAttempt(attempt + 1)} />;
}

interface AttemptProps extends SandboxHostProps {
  onRetry: () => void;
}

function Attempt({ generation, props, onRetry }: AttemptProps) {
  const { t } = useI18n();
  const latest = useRef(props);
  useLayoutEffect(() => {
    latest.current = props;
  });
  const chat = usePageChat();
  const isChatOpen = useRef(chat.isOpen);
  useLayoutEffect(() => {
    isChatOpen.current = chat.isOpen;
  });
  const [session] = useState(() =>
    createSandboxSession(generation, {
      read: () => latest.current,
      isChatOpen: () => isChatOpen.current(),
    }),
  );
  const [address] = useState(() => sandboxPageAddress(`canvas.${generation}.html`));
  const mode = useStore(session.view, (view) => view.mode);
  const reason = useStore(session.view, (view) => view.reason);
  const height = useStore(session.view, (view) => view.height);
  const isDrawn = useStore(session.view, (view) => view.isDrawn);
  const refusals = useStore(session.view, (view) => view.refusals);
  const block = useRef<HTMLDivElement>(null);
  const frame = useRef<HTMLIFrameElement>(null);

  const { html, fallback, compactBar, fileName = 'tolva-app.html' } = props;
  const { sizing = 'fill', pickActive = false } = props;
  const title = props.title || t('HTML-страница');
  const libs = useMemo(() => detectSandboxLibs(html), [html]);
  const isLive = mode === 'live';

  // Before the page in the frame can load, so that none of its messages is missed.
  useLayoutEffect(() => {
    if (reason || !block.current || !frame.current) return;
    return session.connect(block.current, frame.current);
  }, [session, reason]);
  useEffect(() => latest.current.onModeChange?.(mode, reason), [mode, reason]);
  useEffect(() => {
    if (isDrawn) latest.current.onDrawn?.();
  }, [isDrawn]);
  useEffect(() => {
    if (isLive && block.current) return watchTheme(block.current, session.setTheme);
  }, [session, isLive]);
  useEffect(() => {
    if (isLive && generation === 'v3') session.setPickMode(pickActive);
  }, [session, isLive, generation, pickActive]);
  useSandboxExports(session, latest, libs, isLive);
  useEffect(() => chat.follow(session.hearOfChat), [chat.follow, session]);

  const download = { html, title, libs, fileName };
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
  const canvasFacts = generation === 'v3' && {
    'data-sandbox-seq78': isLive ? 'v3' : 'connecting',
    'data-sandbox-pick-seq78': pickActive ? 'on' : 'off',
  };
  return (
    <div
      ref={block}
      className={`sandbox-seq74 sandbox-seq74--${sizing} is-${mode}`}
      data-sandbox-seq74={mode}
      data-sandbox-seq77={mode}
      data-sandbox-h-seq74={height}
      data-sandbox-libs-seq77={libs.join(',')}
      data-canvas-blocked-seq77={refusals || undefined}
      {...canvasFacts}
    >
      <LiveBar session={session} isLive={isLive} download={compactBar ? null : download} />
      <AppError session={session} />
      <iframe
        ref={frame}
        className="sandbox-seq74__frame"
        data-sandbox-frame-seq74=""
        title={title}
        src={address}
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
