import { type CSSProperties, Suspense, useMemo } from 'react';
import { DesktopOverrideBar } from '../device/DesktopOverrideBar';
import { useDeviceProfile } from '../device/useDeviceProfile';
import { useR18Ui } from '../device/useR18Ui';
import { lazyNamed } from '../kit/lazyNamed';
import { useStore } from '../kit/useStore';
import { useMobileKeyboard } from '../phone/keyboard/useMobileKeyboard';
import { Hosts } from './Hosts';
import { Notice } from './Notice';
import { SIDEBAR_TOP_COLORS } from './preferences';
import type { RootParts, ThemeChoice } from './rootParts';
import { Screen } from './Screen';
import { Sidebar } from './Sidebar';
import { Stage } from './Stage';
import type { PairIntent } from './slotProps';
import { findWays } from './ways';
import './Workspace.css';

const Overlays = lazyNamed(() => import('./Overlays'), 'Overlays');
const PhonePane = lazyNamed(() => import('./PhonePane'), 'PhonePane');

interface WorkspaceProps {
  root: RootParts;
  theme: ThemeChoice;
  /** The confirmation that the link of this page asks for. */
  intent: PairIntent | null;
  onIntentDone: () => void;
}

export function Workspace({ root, theme, intent, onIntentDone }: WorkspaceProps) {
  const { engine, wave2B, navigation } = root;
  const phase = useStore(engine, (state) => state.authPhase);
  const navigationMode = useStore(navigation, (state) => state.navigationMode);
  const sidebarColor = useStore(navigation, (state) => state.sidebarColor);
  const pane = useStore(navigation, (state) => state.pane);
  const usesPanes = useDeviceProfile().capabilities.useBottomNav;
  const isR18 = useR18Ui();
  const hasKeyboard = useMobileKeyboard(usesPanes);
  const ways = useMemo(() => findWays(root, isR18, usesPanes), [root, isR18, usesPanes]);

  const className = [
    'app-shell app-shell--grok',
    `app-shell--nav-${navigationMode}`,
    phase === 'offline' && 'app-shell--offline',
    usesPanes && 'app-shell--mobile-w1',
  ];
  return (
    <div
      className={className.filter(Boolean).join(' ')}
      data-theme={theme.resolved}
      data-auth-phase={phase}
      data-mobile-tab={usesPanes ? pane : undefined}
      data-mobile-keyboard={usesPanes && hasKeyboard ? 'true' : undefined}
      style={{ '--sidebar-top-color': SIDEBAR_TOP_COLORS[sidebarColor] } as CSSProperties}
    >
      <DesktopOverrideBar />
      <Screen name="MacBridgeBanner" props={{}} as="background" />
      <Sidebar root={root} ways={ways} isR18={isR18} />
      {navigationMode === 'advanced' && (
        <Screen name="ThreadNavigator" props={{ engine, wave: wave2B }} />
      )}
      <Stage root={root} ways={ways} isR18={isR18} usesPanes={usesPanes} />
      <Suspense fallback={null}>
        {usesPanes && pane !== 'chat' && (
          <PhonePane root={root} ways={ways} theme={theme} isR18={isR18} pane={pane} />
        )}
        <Overlays
          root={root}
          ways={ways}
          theme={theme}
          isR18={isR18}
          intent={intent}
          onIntentDone={onIntentDone}
        />
      </Suspense>
      <Notice engine={engine} />
      <Hosts root={root} ways={ways} isR18={isR18} />
    </div>
  );
}
