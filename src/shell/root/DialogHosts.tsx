/*
 * Mounts the hosts of dialogs and messages in the background and gives many of them the page
 * events that open them. The sign-in phase, the kind of UI, a pending invite and the session
 * decide which hosts are there and which are enabled. The hosts take no engine or navigation from
 * here as props.
 */
import { usePendingInvite } from '../device/pendingInvites';
import { useR18Ui } from '../device/useR18Ui';
import { useStore } from '../kit/useStore';
import { Screen } from '../screens/Screen';
import { useWorkspace } from '../screens/useWorkspace';

const drawerEvents = ['tolva:open-mobile-drawer566'] as const;
/**
 * Includes the drawer's event, so whoever sends 'tolva:open-mobile-drawer566' reaches the home
 * sheet or the drawer, whichever the current UI has mounted.
 */
const homeEvents = [...drawerEvents, 'tolva:open-bots-home-r18'] as const;
const confirmEvents = ['tolva:c9-approve'] as const;
const reportEvents = ['tolva:report-bug'] as const;
const computerEvents = ['tolva:t21'] as const;
const importEvents = ['tolva:migration-hub'] as const;
const sharingEvents = ['tolva:r19'] as const;
const codeEvents = ['tolva:r20c'] as const;
const roomEvents = ['tolva:r20a'] as const;
const toastEvents = ['tolva:r20a-toast'] as const;
const background = { as: 'background' } as const;

/**
 * Components that are always mounted and open their own dialogs or messages when they are needed.
 */
export function DialogHosts() {
  const { engine, navigation } = useWorkspace();
  const isModernUi = useR18Ui();
  const phase = useStore(engine, (state) => state.authPhase);
  // The passkey offer waits for three things: a connected phase, a closed computer setup and no
  // pending invite. Otherwise it could cover a step the user is in the middle of.
  const isSettingUp = useStore(navigation, (state) => state.overlay === 'computerSetup');
  const invite = usePendingInvite();
  // The session is tested first because `in` throws on null. The field only has to exist; its
  // value is not looked at.
  const sendsNoMail = useStore(engine, ({ session }) => session && 'codesInLog' in session);
  const enabled = phase === 'connected';
  return (
    <>
      {isModernUi ? (
        <Screen name="BotsHomeSheet" opensOn={homeEvents} {...background} />
      ) : (
        <Screen name="MobileDrawer" opensOn={drawerEvents} {...background} />
      )}
      <Screen name="SharingLayerHost" opensOn={sharingEvents} {...background} />
      {phase !== 'offline' && (
        <>
          {isModernUi && <Screen name="RoomsHost" opensOn={roomEvents} {...background} />}
          <Screen name="PrivateBotsHost" opensOn={codeEvents} {...background} />
          <Screen name="ComputersLayerRouter" opensOn={computerEvents} {...background} />
        </>
      )}
      <Screen name="MigrationHubLauncher" opensOn={importEvents} {...background} />
      <Screen name="BugReportHost" opensOn={reportEvents} {...background} props={{ enabled }} />
      <Screen name="ToastHost" opensOn={toastEvents} {...background} />
      <Screen
        name="MutationConfirmHost"
        opensOn={confirmEvents}
        {...background}
        props={{ enabled }}
      />
      {sendsNoMail && <Screen name="CodesToPassOn" {...background} />}
      <Screen
        name="PasskeyOffer"
        {...background}
        props={{ enabled: enabled && !isSettingUp && !invite }}
      />
    </>
  );
}
