import { type ReactElement, useCallback, useEffect, useRef, useState } from 'react';
import { onPageEvent } from '../engine/pageEvents';
import { asRecord } from '../engine/records/coerce';
import { loadAllTexts } from '../i18n/loadTexts';
import type { TmaLaunch } from '../shell/screens/lazyFunctions';
import { type Launch, readLaunch } from './launch';
import { TmaShell } from './shell/TmaShell';
import { installBearerToken } from './signIn/bearerToken';
import { LinkScreen } from './signIn/LinkScreen';
import { type SignInResult, signIn } from './signIn/signIn';
import { routeStartParam } from './startRoute';
import { TmaBridge } from './TmaBridge';
import { useTmaText } from './useTmaText';
import './tma.css';

// Adds the session token to all requests. This must happen before the workspace sends its first
// request.
installBearerToken(window);

interface TmaRootProps {
  launch: TmaLaunch;
  /** The workspace. It is rendered only after the sign-in. */
  app: ReactElement;
}

/** The root of the Telegram Mini App, which displays the workspace in a frame made for Telegram. */
export function TmaRoot({ launch: { href }, app }: TmaRootProps) {
  const [launch] = useState(() => {
    const found = readLaunch(href);
    // The address looked like a launch by Telegram, but it was not one.
    if (!found) delete document.documentElement.dataset.tma;
    return found;
  });
  return launch ? <SignInGate launch={launch} app={app} /> : app;
}

/** How often the sign-in is repeated when the workspace reports that the user is not signed in. */
const maxRetries = 2;

function useSignIn(launch: Launch, bridge: TmaBridge) {
  const [result, setResult] = useState<SignInResult | null>(null);
  const [attempt, setAttempt] = useState(0);
  const hasResult = useRef(false);
  const retries = useRef(0);
  const retry = useCallback(() => setAttempt((count) => count + 1), []);

  // biome-ignore lint/correctness/useExhaustiveDependencies: `attempt` signs in again
  useEffect(() => {
    let isCurrent = true;
    setResult(null);
    void signIn(launch.initData).then((next) => {
      if (!isCurrent) return;
      if (next.kind !== 'offline' && next.kind !== 'unavailable') hasResult.current = true;
      setResult(next);
      bridge.haptic(next.kind === 'ok' ? 'success' : 'warning');
    });
    return () => {
      isCurrent = false;
    };
  }, [launch, bridge, attempt]);

  useEffect(
    () =>
      onPageEvent('tolva:tma73-state', (detail) => {
        if (asRecord(detail).authPhase !== 'pairing') return;
        if (hasResult.current && !launch.forced) setResult({ kind: 'rejected' });
        else if (retries.current < maxRetries) {
          retries.current += 1;
          retry();
        }
      }),
    [launch, retry],
  );
  return { result, retry };
}

function SignInGate({ launch, app }: { launch: Launch; app: ReactElement }) {
  const getText = useTmaText();
  const [bridge] = useState(() => new TmaBridge(window, launch.version, launch.forced));
  const [route] = useState(() => routeStartParam(launch.startParam));
  useEffect(() => {
    bridge.boot();
    void loadAllTexts().catch(() => {});
  }, [bridge]);
  const { result, retry } = useSignIn(launch, bridge);

  if (!result) {
    return (
      <div className="tma73-gate" data-tma73-gate="checking" aria-busy="true">
        <span className="tma73-spinner" aria-hidden />
        <p role="status">{getText('Входим через Telegram…')}</p>
      </div>
    );
  }
  if (result.kind === 'ok') return <TmaShell bridge={bridge} route={route} app={app} />;
  return <LinkScreen result={result} bridge={bridge} isForced={launch.forced} onRetry={retry} />;
}
