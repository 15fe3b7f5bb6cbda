import { Suspense, useEffect, useMemo, useState } from 'react';
import type { PairIntent } from '../../account/pairing/pairIntent';
import { hasDesktopBridge } from '../../engine/desktopBridge';
import { isPublicHost } from '../../engine/hosts';
import { whenPersonLeaves } from '../../engine/pageEvents';
import { createStore } from '../../engine/store';
import { currentDeviceProfile } from '../device/currentDevice';
import { getPendingInvite } from '../device/pendingInvites';
import { comesFromShowcase } from '../device/sharingLinks';
import { isR18UiOn, useR18Ui } from '../device/useR18Ui';
import { useEngineState } from '../engineState/useEngineState';
import { lazyNamed } from '../kit/lazyNamed';
import { useStore } from '../kit/useStore';
import { createNavigation } from '../screens/navigation';
import { Screen } from '../screens/Screen';
import {
  type Reports,
  type Workspace as Surroundings,
  WorkspaceContext,
  type WorkspaceParts,
} from '../screens/useWorkspace';
import { findWays } from '../screens/ways';
import { useSettingsStore } from '../stores/settingsStore';
import { useWorkspaceStore } from '../stores/workspaceStore';
import { useThemePreference } from '../theme/useThemePreference';
import { BootScreen } from './BootScreen';
import { chooseRootScreen, holdsSignIn } from './landing';
import { useRootEffects } from './rootEffects';
import { Workspace } from './Workspace';

const Attendants = lazyNamed(() => import('./Attendants'), 'Attendants');
const SignIn = lazyNamed(() => import('./SignIn'), 'SignIn');

export interface AppRootProps {
  /** The one-time code of a pairing link. */
  initialPairingCode: string | null;
  /** The pairing page was opened without a code. */
  pairWithoutCodeR12?: boolean;
  pairQrR15?: string | null;
}

/** Until the neighbours report. */
const firstReports: Reports = {
  updates: null,
  hasRooms: false,
  hasRoomNews: false,
  openRoomId: null,
};

function useWorkspaceParts(): WorkspaceParts {
  const engine = useEngineState();
  const settingsStore = useSettingsStore(engine);
  const workspaceStore = useWorkspaceStore(engine);
  const [parts] = useState(() => ({
    engine,
    settingsStore,
    workspaceStore,
    reports: createStore(firstReports),
    navigation: createNavigation({
      engine,
      profile: currentDeviceProfile,
      isR18: isR18UiOn,
    }),
  }));
  return parts;
}

function useSurroundings(): Surroundings {
  const parts = useWorkspaceParts();
  const theme = useThemePreference();
  const { preference, setPreference, resolved } = theme;
  return useMemo(
    () => ({
      ...parts,
      ways: findWays(parts),
      theme: { preference, setPreference, resolved },
    }),
    [parts, preference, setPreference, resolved],
  );
}

/** Another one for each person: whatever one of them had open or begun, nobody else finds. */
function useVisit(): number {
  const [visit, setVisit] = useState(0);
  useEffect(() => whenPersonLeaves(() => setVisit((last) => last + 1)), []);
  return visit;
}

export function AppRoot({
  initialPairingCode,
  pairWithoutCodeR12 = false,
  pairQrR15 = null,
}: AppRootProps) {
  const workspace = useSurroundings();
  const { engine, theme } = workspace;
  const phase = useStore(engine, (state) => state.authPhase);
  const cloudSession = useStore(engine, (state) => state.cloudSession);
  const isR18 = useR18Ui();
  const visit = useVisit();
  useRootEffects(workspace);

  useEffect(() => {
    document.documentElement.dataset.r18Ui = isR18 ? 'on' : 'off';
  }, [isR18]);

  const [intent, setIntent] = useState<PairIntent | null>(() => {
    if (pairQrR15) return { kind: 'qr', token: pairQrR15 };
    return initialPairingCode ? { kind: 'code', code: initialPairingCode } : null;
  });
  // The link's code serves one sign-in; who comes back to this page later needs a new one.
  const [linkCode, setLinkCode] = useState(initialPairingCode);
  if (linkCode && phase === 'connected') setLinkCode(null);

  // Whoever was invited has no device here that could give a code, whatever the address is called.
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
  const [wasHeld, setWasHeld] = useState(false);
  const isHeld = holdsSignIn(phase, wasHeld);
  if (isHeld !== wasHeld) setWasHeld(isHeld);

  // Who signed in on this page has used the code already.
  const [hasSignedInHere, setHasSignedInHere] = useState(false);
  if (!hasSignedInHere && (phase === 'pairing' || phase === 'cloud_cabinet')) {
    setHasSignedInHere(true);
  }

  const screen = chooseRootScreen(phase, isHeld && isLanding);
  const offersIntent = phase === 'connected' && (intent?.kind === 'qr' || !hasSignedInHere);
  return (
    <WorkspaceContext value={workspace}>
      <Suspense fallback={null}>
        <Attendants />
      </Suspense>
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
      {isHeld && (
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
          key={visit}
          intent={offersIntent ? intent : null}
          onIntentDone={() => setIntent(null)}
        />
      )}
    </WorkspaceContext>
  );
}
