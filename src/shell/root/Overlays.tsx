/*
 * Turns the overlay named in the navigation store into a dialog, and lays pairing by link and the
 * computer setup beside it. Opening and closing go through navigation, so the dialogs hold no open
 * state of their own. Some overlays have a modern and a classic version; a modern one can switch
 * to the classic through `showClassic`, which leads back here with a new `classicFallback`. The
 * pairing intent is the exception: it belongs to the parent, which drops it through
 * `onIntentDone`.
 */
import { useState } from 'react';
import type { PairIntent } from '../../account/pairing/pairIntent';
import type { NewBotDraft } from '../../bots/manage/create/useNewBot';
import { useI18n } from '../../i18n/I18nProvider';
import { useDeviceProfile } from '../device/useDeviceProfile';
import { useR18Ui } from '../device/useR18Ui';
import { AppModal } from '../kit/AppModal';
import { useStore } from '../kit/useStore';
import { Screen } from '../screens/Screen';
import { useWorkspace } from '../screens/useWorkspace';
import { ComputerSetup } from './ComputerSetup';
import { SettingsWindow } from './SettingsWindow';

interface OverlaysProps {
  intent: PairIntent | null;
  onIntentDone: () => void;
}

/**
 * The dialogs over the workspace. Apart from pairing and the computer setup, one is open at a
 * time.
 */
export function Overlays({ intent, onIntentDone }: OverlaysProps) {
  // Without this capability the overlay 'computerSetup' shows nothing, because `OpenDialog` has no
  // case for it.
  const canSetUpComputer = useDeviceProfile().capabilities.showComputerSetup;
  return (
    <>
      <OpenDialog />
      {intent && (
        <Screen
          name="PairIntentModal"
          as="window"
          onClose={onIntentDone}
          props={{ intent, onDone: onIntentDone }}
        />
      )}
      {canSetUpComputer && <ComputerSetup />}
    </>
  );
}

/** Keeps what the user has entered when the form changes to its classic version. */
function NewBotDialog({ isClassic }: { isClassic: boolean }) {
  const { navigation } = useWorkspace();
  const hasClassic = useDeviceProfile().capabilities.showBotSkillBuilders;
  // Lives here, above both forms, because switching unmounts the modern one together with its
  // state. It is undefined until the user switches, and it is lost when the dialog closes.
  const [draft, setDraft] = useState<NewBotDraft>();
  const onClose = navigation.close;
  const asWindow = { as: 'window', onClose } as const;
  const onClassic = (entered: NewBotDraft) => {
    // Stored before the switch, so that the classic form has the draft when it is first mounted.
    setDraft(entered);
    navigation.showClassic('create');
  };
  return isClassic ? (
    <Screen name="CreateAssistantModal" {...asWindow} props={{ onClose, draft }} />
  ) : (
    <Screen
      name="NewBotSheet"
      {...asWindow}
      props={{ onClose, onClassic: hasClassic ? onClassic : undefined }}
    />
  );
}

function OpenDialog() {
  const { t } = useI18n();
  const { engine, navigation, reports } = useWorkspace();
  const isModernUi = useR18Ui();
  // Takes the whole navigation state, so this component follows every change in it and not just
  // the overlay.
  const { overlay, classicFallback, toolsTab, profileView } = useStore(navigation, (s) => s);
  const isOffline = useStore(engine, (state) => state.authPhase === 'offline');
  const unreachable = useStore(engine, (state) => state.unreachable);
  const updates = useStore(reports, (state) => state.updates);
  // The fallback counts for one overlay only. With `classicFallback` at 'create', the overlay
  // 'create' is classic while 'apps' stays modern. In the older UI everything is classic.
  const isClassic = !isModernUi || classicFallback === overlay;
  const onClose = navigation.close;
  const asWindow = { as: 'window', onClose } as const;

  switch (overlay) {
    case 'settings':
      return <SettingsWindow />;

    case 'tools':
      return (
        <Screen name="WorkspaceModal" {...asWindow} props={{ initialTab: toolsTab, onClose }} />
      );

    case 'botProfile': {
      const onClassic = () => navigation.showClassic('botProfile');
      return isClassic ? (
        <Screen name="BotProfileDrawer" {...asWindow} props={{ onClose }} />
      ) : (
        <Screen name="BotSettingsSheet" {...asWindow} props={{ onClose, onClassic: onClassic }} />
      );
    }

    case 'create':
      // Both versions are drawn by the same component at the same place, so React keeps its draft
      // when `isClassic` changes. While offline nothing is shown, though the overlay stays set.
      return isOffline ? null : <NewBotDialog isClassic={isClassic} />;

    case 'search':
      return <Screen name="GlobalSearch" {...asWindow} props={{ onClose }} />;

    case 'apps': {
      const onClassic = () => navigation.showClassic('apps');
      return isClassic ? (
        <Screen name="AppsMcpModal" {...asWindow} props={{ onClose }} />
      ) : (
        <Screen name="ConnectAppsSheet" {...asWindow} props={{ onClose, onClassic }} />
      );
    }

    // `updates` is null until the update source has reported. The modal then opens with its title
    // and no content, and the panel appears with the first report.
    case 'updates':
      return (
        <AppModal title={t('Обновления и новости')} className="updates473-modal" onClose={onClose}>
          {updates && (
            <Screen name="UpdatesNewsPanel" props={{ ...updates, onRefresh: updates.refresh }} />
          )}
        </AppModal>
      );

    case 'inbox':
      return <Screen name="InboxModal" {...asWindow} props={{ onClose }} />;

    case 'profile':
      return (
        <Screen name="ProfileToolsModal" {...asWindow} props={{ view: profileView, onClose }} />
      );

    case 'pairing':
      return (
        <AppModal title={t('Подключение к вашему Tolva')} onClose={onClose}>
          <Screen
            name="PairingScreen"
            props={{
              initialCode: null,
              unreachable,
              onRetry: engine.checkSession,
              // Closes only if the check confirms the session. The result also goes back to the
              // pairing screen, and after a failed check the dialog stays open for another try.
              onConnected: async () => {
                const isConnected = await engine.checkSession();
                if (isConnected) onClose();
                return isConnected;
              },
            }}
          />
        </AppModal>
      );

    case 'session':
      return <Screen name="SessionWindow" {...asWindow} props={{ onClose }} />;

    case 'live':
      return (
        <Screen name="LiveScreenModal" {...asWindow} props={{ sessionId: 'primary', onClose }} />
      );

    // Reached with no overlay, and with 'computerSetup', which `ComputerSetup` draws.
    default:
      return null;
  }
}
