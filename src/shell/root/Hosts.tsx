/*
 * Mounts the background hosts and hands them the engine, stores and callbacks as props, taken from
 * `root` and `ways`. `isR18` swaps the drawer for the home sheet and adds the sharing and room
 * hosts. The phase works in two steps: 'offline' removes a group of hosts, while the remaining
 * ones stay mounted and learn through `enabled` whether the user is connected.
 */
import { usePendingInvite } from '../device/pendingInvites';
import { useStore } from '../kit/useStore';
import { ownerLabels } from './owner';
import type { RootParts } from './rootParts';
import { Screen } from './Screen';
import type { Ways } from './ways';

interface HostsProps {
  root: RootParts;
  ways: Ways;
  isR18: boolean;
}

const drawerEvents = ['tolva:open-mobile-drawer566'];
/**
 * Contains the drawer's events, so a sender need not know which of the two is mounted. The last
 * event is heard by the home sheet alone.
 */
const homeEvents = [...drawerEvents, 'tolva:open-bots-home-r18', 'tolva:open-bot-models'];

/** Neighbours that are always there and decide themselves when they show something. */
export function Hosts({ root, ways, isR18 }: HostsProps) {
  const { engine, wave, navigation } = root;
  const phase = useStore(engine, (state) => state.authPhase);
  // Spread into the props of `ComputersLayerRouter`, so a field added to the selection also
  // becomes a prop there.
  const selection = useStore(engine, (state) => state.selection);
  const isSettingUp = useStore(navigation, (state) => state.overlay === 'computerSetup');
  const invite = usePendingInvite();
  // Wider than `enabled`. In the phase 'pairing', for example, `isOnline` is true and `enabled` is
  // false: the private bots host is mounted, but bug reports are still switched off.
  const isOnline = phase !== 'offline';
  const enabled = phase === 'connected';
  const background = { as: 'background' } as const;
  return (
    <>
      {isR18 ? <HomeSheet root={root} ways={ways} /> : <Drawer root={root} ways={ways} />}
      {isR18 && (
        <Screen
          name="SharingLayerHost"
          {...background}
          props={{ engine, onCreateBot: ways.onCreate }}
        />
      )}
      {isOnline && (
        <>
          {isR18 && <Screen name="RoomsHost" {...background} props={{ engine }} />}
          <Screen name="PrivateBotsHost" {...background} props={{ engine }} />
          <Screen name="MigrationHubLauncher" {...background} props={{ engine, wave }} />
          <Screen name="ComputersLayerRouter" {...background} props={{ ...selection }} />
        </>
      )}
      <Screen name="BugReportHost" {...background} props={{ enabled }} />
      <Screen name="MutationConfirmHost" {...background} props={{ enabled }} />
      <Screen
        name="PasskeyOffer"
        {...background}
        props={{ enabled: enabled && !isSettingUp && !invite }}
      />
    </>
  );
}

/**
 * A component of its own, so the navigation mode is read here only while the drawer is the one in
 * use.
 */
function Drawer({ root: { engine, navigation }, ways }: Omit<HostsProps, 'isR18'>) {
  const mode = useStore(navigation, (state) => state.navigationMode);
  return (
    <Screen
      name="MobileDrawer"
      as="background"
      opensOn={drawerEvents}
      props={{
        engine,
        onCreate: ways.onCreate,
        onOpenSettings: ways.onOpenSettings,
        onOpenSearch: ways.onOpenSearch,
        onOpenAutomations: ways.onOpenAutomations,
        onOpenMemoryR13b: ways.onOpenMemory,
        navigationModeR12: mode,
        onNavigationModeChangeR12: ways.onModeChange,
      }}
    />
  );
}

/**
 * Reads the inbox, both sessions and the navigation mode itself. These subscriptions exist only
 * while the sheet is mounted, and the classic drawer does without the inbox and the sessions.
 */
function HomeSheet({ root, ways }: Omit<HostsProps, 'isR18'>) {
  const { engine, wave2B, navigation } = root;
  const mode = useStore(navigation, (state) => state.navigationMode);
  const inbox60 = useStore(wave2B, (state) => state.inbox);
  const inboxCount = useStore(wave2B, (state) => state.inboxCount);
  // The owner's initial is worked out from this session and the cloud session together, so both
  // are needed.
  const session = useStore(engine, (state) => state.session);
  const cloudSession = useStore(engine, (state) => state.cloudSession);
  return (
    <Screen
      name="BotsHomeSheet"
      as="background"
      opensOn={homeEvents}
      props={{
        engine,
        onConnectAI: ways.onConnectAI,
        inbox60,
        onOpenInbox: ways.onOpenInbox,
        inboxCount,
        onOpenAutomations: ways.onOpenAutomations,
        onOpenMemory: ways.onOpenMemory,
        mode,
        onModeChange: ways.onModeChange,
        ownerInitial: ownerLabels(session, cloudSession).ownerInitial,
        onCreate: ways.onCreate,
        // Opens the general section whatever the sheet passes. Handing over `ways.onOpenSettings`
        // itself would let an argument of the sheet, such as a click event, choose the section.
        onOpenSettings: () => ways.onOpenSettings('general'),
        onOpenApps: ways.onOpenApps,
        onOpenSearch: ways.onOpenSearch,
        onOpenBotSettings: ways.onOpenBotSettings,
      }}
    />
  );
}
