import { Suspense, useEffect, useMemo, useState } from 'react';
import type { PairIntent } from '../../account/pairing/pairIntent';
import { hasDesktopBridge } from '../../engine/desktopBridge';
import { isPublicHost } from '../../engine/hosts';
import { onUserSignOut } from '../../engine/pageEvents';
import { createStore } from '../../engine/store';
import { currentDeviceProfile } from '../device/currentDevice';
import { getPendingInvite } from '../device/pendingInvites';
import { comesFromShowcase } from '../device/sharingLinks';
import { isR18UiOn, useR18Ui } from '../device/useR18Ui';
import { createEngineState, type OwnedEngineState } from '../engineState/createEngineState';
import { useEngineState } from '../engineState/useEngineState';
import { lazyNamed } from '../kit/lazyNamed';
import { useStore } from '../kit/useStore';
import { createNavigation } from '../screens/navigation';
import { createNavigationCallbacks } from '../screens/navigationCallbacks';
import { Screen } from '../screens/Screen';
import {
  type Reports,
  type Workspace as Surroundings,
  WorkspaceContext,
  type WorkspaceParts,
} from '../screens/useWorkspace';
import { useSettingsStore } from '../stores/settingsStore';
import { useWorkspaceStore } from '../stores/workspaceStore';
import { useThemePreference } from '../theme/useThemePreference';
import { BootScreen } from './BootScreen';
import { useRootEffects } from './rootEffects';
import { chooseRootScreen, keepsSignInOpen } from './rootScreen';
import { Workspace } from './Workspace';

const roomEvents = ['tolva:r20a'] as const;
const BackgroundServices = lazyNamed(() => import('./BackgroundServices'), 'BackgroundServices');
const SignIn = lazyNamed(() => import('./SignIn'), 'SignIn');

export interface AppRootProps {
  /** The one-time code of a pairing link. */
  initialPairingCode: string | null;
  /** Whether the pairing page was opened without a code. */
  pairWithoutCodeR12?: boolean;
  pairQrR15?: string | null;
  /** The engine state, if the page has started it before the first render. */
  startedEngine?: OwnedEngineState;
}

/** Used until the background components send their reports. */
const initialReports: Reports = {
  updates: null,
  hasRooms: false,
  hasRoomNews: false,
  openRoomId: null,
};

function useWorkspaceParts(startedEngine?: OwnedEngineState): WorkspaceParts {
  const engine = useEngineState(() => startedEngine ?? createEngineState());
  const settingsStore = useSettingsStore(engine);
  const workspaceStore = useWorkspaceStore(engine);
  const [parts] = useState(() => ({
    engine,
    settingsStore,
    workspaceStore,
    reports: createStore(initialReports),
    navigation: createNavigation({
      engine,
      profile: currentDeviceProfile,
      isModernUi: isR18UiOn,
    }),
  }));
  return parts;
}

function useWorkspaceValue(startedEngine?: OwnedEngineState): Surroundings {
  const parts = useWorkspaceParts(startedEngine);
  const theme = useThemePreference();
  const { preference, setPreference, resolved } = theme;
  return useMemo(
    () => ({
      ...parts,
      callbacks: createNavigationCallbacks(parts),
      theme: { preference, setPreference, resolved },
    }),
    [parts, preference, setPreference, resolved],
  );
}

/**
 * Returns a key that changes when a person leaves, so that the next person finds nothing that the
 * last one has opened or begun.
 */
function useWorkspaceKey(): number {
  const [key, setKey] = useState(0);
  useEffect(() => onUserSignOut(() => setKey((last) => last + 1)), []);
  return key;
}

export function AppRoot({
  initialPairingCode,
  pairWithoutCodeR12 = false,
  pairQrR15 = null,
  startedEngine,
}: AppRootProps) {
  const workspace = useWorkspaceValue(startedEngine);
  const { engine, theme } = workspace;
  const phase = useStore(engine, (state) => state.authPhase);
  const cloudSession = useStore(engine, (state) => state.cloudSession);
  const isModernUi = useR18Ui();
  const workspaceKey = useWorkspaceKey();
  useRootEffects(workspace);

  useEffect(() => {
    document.documentElement.dataset.r18Ui = isModernUi ? 'on' : 'off';
  }, [isModernUi]);

  const [intent, setIntent] = useState<PairIntent | null>(() => {
    if (pairQrR15) return { kind: 'qr', token: pairQrR15 };
    return initialPairingCode ? { kind: 'code', code: initialPairingCode } : null;
  });
  // The code of the link is valid for one sign-in. Signing in again on this page needs a new one.
  const [linkCode, setLinkCode] = useState(initialPairingCode);
  if (linkCode && phase === 'connected') setLinkCode(null);

  // Invited users have no device that could show a pairing code, so they get the landing page on
  // every host.
  const [isForVisitors, setIsForVisitors] = useState(
    () =>
      (isPublicHost() || getPendingInvite() !== null || comesFromShowcase(window)) &&
      !hasDesktopBridge(),
  );
  const [hasCodeEntry, setHasCodeEntry] = useState(pairWithoutCodeR12);
  const showLanding = () => {
    setIsForVisitors(true);
    setHasCodeEntry(false);
    setLinkCode(null);
  };

  const isLanding = isForVisitors && !linkCode && !hasCodeEntry;
  const [wasSignInOpen, setWasSignInOpen] = useState(false);
  const isSignInOpen = keepsSignInOpen(phase, wasSignInOpen);
  if (isSignInOpen !== wasSignInOpen) setWasSignInOpen(isSignInOpen);

  // A user who has signed in on this page has already used the code of the link, so it is not
  // offered again.
  const [hasSignedInHere, setHasSignedInHere] = useState(false);
  if (!hasSignedInHere && (phase === 'pairing' || phase === 'cloud_cabinet')) {
    setHasSignedInHere(true);
  }

  const screen = chooseRootScreen(phase, isSignInOpen && isLanding);
  const offersIntent = phase === 'connected' && (intent?.kind === 'qr' || !hasSignedInHere);
  return (
    <WorkspaceContext value={workspace}>
      <Suspense fallback={null}>
        <BackgroundServices />
      </Suspense>
      {/* Not in `BackgroundServices`: a room may be opened before that has loaded. */}
      <Screen
        name="RoomsSource"
        as="background"
        opensOn={roomEvents}
        props={{ onChange: workspace.reports.set }}
      />
      {screen === 'boot' && <BootScreen theme={theme.resolved} />}
      {screen === 'cabinet' && cloudSession && (
        <Screen
          name="CloudCabinet"
          props={{
            session: cloudSession,
            recheck: engine.checkSession,
            onSignOut: engine.cloudLogout,
          }}
        />
      )}
      {isSignInOpen && (
        <Suspense fallback={screen !== 'boot' && <BootScreen theme={theme.resolved} />}>
          <SignIn
            isCovered={screen === 'boot'}
            isLanding={isLanding}
            initialCode={linkCode}
            intent={intent}
            startWithCodeEntry={hasCodeEntry}
            isManualCode={hasCodeEntry}
            onLanding={hasDesktopBridge() ? undefined : showLanding}
            hasWayBack={isForVisitors}
          />
        </Suspense>
      )}
      {screen === 'workspace' && (
        <Workspace
          key={workspaceKey}
          intent={offersIntent ? intent : null}
          onIntentDone={() => setIntent(null)}
        />
      )}
    </WorkspaceContext>
  );
}
