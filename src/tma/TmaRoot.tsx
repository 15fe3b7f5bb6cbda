import { type ReactElement, useCallback, useEffect, useRef, useState } from 'react';
import { onPageEvent } from '../engine/pageEvents';
import { asRecord } from '../engine/records/coerce';
import { loadAllTexts } from '../i18n/loadTexts';
import type { TmaLaunch } from '../shell/screens/lazyFunctions';
import { TmaBridge } from './bridge';
import { type Launch, readLaunch } from './launch';
import { useTmaText } from './phrases';
import { TmaShell } from './shell/TmaShell';
import { installBearer } from './signIn/bearer';
import { LinkScreen } from './signIn/LinkScreen';
import { type SignInResult, signIn } from './signIn/signIn';
import { routeStartParam } from './startRoute';
import './tma.css';

// Before the first call of the workspace.
installBearer(window);

interface TmaRootProps {
  launch: TmaLaunch;
  /** The workspace, which is drawn once somebody is signed in. */
  app: ReactElement;
}

/** The Mini App: the workspace in a frame made for Telegram. */
export function TmaRoot({ launch: { href }, app }: TmaRootProps) {
  const [launch] = useState(() => {
    const found = readLaunch(href);
    // The address only looked like Telegram's.
    if (!found) delete document.documentElement.dataset.tma;
    return found;
  });
  return launch ? <Gate launch={launch} app={app} /> : app;
}

/** How often the workspace may find nobody signed in before it is believed. */
const mostRetries = 2;

function useSignIn(launch: Launch, bridge: TmaBridge) {
  const [result, setResult] = useState<SignInResult | null>(null);
  const [attempt, setAttempt] = useState(0);
  const hasAnswer = useRef(false);
  const retries = useRef(0);
  const retry = useCallback(() => setAttempt((count) => count + 1), []);

  // biome-ignore lint/correctness/useExhaustiveDependencies: each attempt asks anew
  useEffect(() => {
    let isCurrent = true;
    setResult(null);
    void signIn(launch.initData).then((next) => {
      if (!isCurrent) return;
      if (next.kind !== 'offline' && next.kind !== 'unavailable') hasAnswer.current = true;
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
        if (hasAnswer.current && !launch.forced) setResult({ kind: 'rejected' });
        else if (retries.current < mostRetries) {
          retries.current += 1;
          retry();
        }
      }),
    [launch, retry],
  );
  return { result, retry };
}

function Gate({ launch, app }: { launch: Launch; app: ReactElement }) {
  const say = useTmaText();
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
        <p role="status">{say('Входим через Telegram…')}</p>
      </div>
    );
  }
  if (result.kind === 'ok') return <TmaShell bridge={bridge} route={route} app={app} />;
  return <LinkScreen result={result} bridge={bridge} isForced={launch.forced} onRetry={retry} />;
}
