/*
 * Lays out the whole app around the stage: banner, sidebar, thread navigator, phone pane,
 * overlays, notices and dialogs. Values from the engine and navigation stores become class names
 * and data attributes on the outer element, where style sheets can use them. Parts that can arrive
 * late are loaded lazily and sit in Suspense boundaries with an empty fallback, so the stage does
 * not wait for them. The room entry cover comes last.
 */
import { type CSSProperties, Suspense, useState } from 'react';
import type { PairIntent } from '../../account/pairing/pairIntent';
import { useDeviceProfile } from '../device/useDeviceProfile';
import { useR18Ui } from '../device/useR18Ui';
import { lazyNamed } from '../kit/lazyNamed';
import { useStore } from '../kit/useStore';
import { SIDEBAR_TOP_COLORS } from '../screens/preferences';
import { Screen } from '../screens/Screen';
import { useWorkspace } from '../screens/useWorkspace';
import { DialogHosts } from './DialogHosts';
import { RoomEntryScreen } from './RoomEntryScreen';

import { Stage } from './Stage';
import '../phone/keyboard/keyboard.css';
import './Workspace.css';
import './columns.css';

/**
 * The lazy components are created once, at module level. Creating them during a render would give
 * React a new component type each time and mount them anew.
 */
const DesktopOverrideBar = lazyNamed(
  () => import('../device/DesktopOverrideBar'),
  'DesktopOverrideBar',
);
const MobileKeyboard = lazyNamed(
  () => import('../phone/keyboard/MobileKeyboard'),
  'MobileKeyboard',
);
const Notice = lazyNamed(() => import('./Notice'), 'Notice');
const Overlays = lazyNamed(() => import('./Overlays'), 'Overlays');
const PhonePane = lazyNamed(() => import('./PhonePane'), 'PhonePane');

interface WorkspaceProps {
  /** The pairing request from the link of this page, which the user has to confirm. */
  intent: PairIntent | null;
  onIntentDone: () => void;
}

export function Workspace({ intent, onIntentDone }: WorkspaceProps) {
  const { engine, navigation, theme } = useWorkspace();
  const phase = useStore(engine, (state) => state.authPhase);
  const navigationMode = useStore(navigation, (state) => state.navigationMode);
  const sidebarColor = useStore(navigation, (state) => state.sidebarColor);
  const pane = useStore(navigation, (state) => state.pane);
  const { capabilities, isOverriddenDesktop } = useDeviceProfile();
  const usesPanes = capabilities.useBottomNav;
  const isModernUi = useR18Ui();
  // This component does not reset the value when the layout changes, so the data attribute below
  // also requires usesPanes.
  const [hasKeyboard, setHasKeyboard] = useState(false);

  // Conditions that do not hold leave false in the list, and filter(Boolean) removes it. Advanced
  // mode while offline on a desktop gives the two base classes, app-shell--nav-advanced and
  // app-shell--offline.
  const className = [
    'app-shell app-shell--grok',
    `app-shell--nav-${navigationMode}`,
    phase === 'offline' && 'app-shell--offline',
    usesPanes && 'app-shell--mobile-w1',
  ];
  // The notice has a Suspense boundary of its own, so a phone pane or overlay that is still
  // loading cannot hold it back.
  return (
    <div
      className={className.filter(Boolean).join(' ')}
      data-theme={theme.resolved}
      data-auth-phase={phase}
      data-mobile-tab={usesPanes ? pane : undefined}
      data-mobile-keyboard={usesPanes && hasKeyboard ? 'true' : undefined}
      style={{ '--sidebar-top-color': SIDEBAR_TOP_COLORS[sidebarColor] } as CSSProperties}
    >
      <Suspense fallback={null}>
        {isOverriddenDesktop && <DesktopOverrideBar />}
        {usesPanes && <MobileKeyboard onChange={setHasKeyboard} />}
      </Suspense>
      <Screen name="MacBridgeBanner" as="background" />
      <Screen name={isModernUi ? 'BotSidebar' : 'ClassicBotSidebar'} />
      {navigationMode === 'advanced' && <Screen name="ThreadNavigator" />}
      <Stage />
      <Suspense fallback={null}>
        {usesPanes && pane !== 'chat' && <PhonePane pane={pane} />}
        <Overlays intent={intent} onIntentDone={onIntentDone} />
      </Suspense>
      <Suspense fallback={null}>
        <Notice />
      </Suspense>
      <DialogHosts />
      <RoomEntryScreen />
    </div>
  );
}
