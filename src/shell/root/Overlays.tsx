import { useI18n } from '../../i18n/I18nProvider';
import { useDeviceProfile } from '../device/useDeviceProfile';
import { AppModal } from '../kit/AppModal';
import { useStore } from '../kit/useStore';
import { ComputerSetup } from './ComputerSetup';
import type { RootParts, ThemeChoice } from './rootParts';
import { Screen } from './Screen';
import { SettingsWindow } from './SettingsWindow';
import type { PairIntent } from './slotProps';
import { hasScreen } from './slots';
import type { Ways } from './ways';

interface OverlaysProps {
  root: RootParts;
  ways: Ways;
  theme: ThemeChoice;
  isR18: boolean;
  intent: PairIntent | null;
  onIntentDone: () => void;
}

/** The one window that is open over the workspace. */
export function Overlays({ root, ways, theme, isR18, intent, onIntentDone }: OverlaysProps) {
  const { engine } = root;
  const canSetUpComputer = useDeviceProfile().capabilities.showComputerSetup;
  return (
    <>
      <OpenWindow root={root} ways={ways} theme={theme} isR18={isR18} />
      {intent && (
        <Screen
          name="PairIntentModal"
          as="window"
          onClose={onIntentDone}
          props={{ engine, intent, onDone: onIntentDone }}
        />
      )}
      {canSetUpComputer && <ComputerSetup root={root} />}
    </>
  );
}

type OpenWindowProps = Pick<OverlaysProps, 'root' | 'ways' | 'theme' | 'isR18'>;

function OpenWindow({ root, ways, theme, isR18 }: OpenWindowProps) {
  const { t } = useI18n();
  const { engine, wave, wave2B, navigation, reports } = root;
  const { overlay, classicFallback, toolsTab, profileView } = useStore(navigation, (s) => s);
  const isOffline = useStore(engine, (state) => state.authPhase === 'offline');
  const unreachable = useStore(engine, (state) => state.unreachable);
  const updates = useStore(reports, (state) => state.updates);
  const hasClassic = useDeviceProfile().capabilities.showBotSkillBuilders;
  const isClassic = !isR18 || classicFallback === overlay;
  const onClose = navigation.close;
  const asWindow = { as: 'window', onClose } as const;

  switch (overlay) {
    case 'settings':
      return <SettingsWindow root={root} ways={ways} theme={theme} isR18={isR18} />;

    case 'tools':
      return (
        <Screen
          name="WorkspaceModal"
          {...asWindow}
          props={{
            engine,
            wave2B,
            initialTab: toolsTab,
            onClose,
            onOpenChat: onClose,
            onConnectAI: ways.onConnectAI,
            onImport: () => navigation.openSettings('import'),
          }}
        />
      );

    case 'botProfile': {
      const props = {
        engine,
        wave: wave2B,
        onClose,
        onOpenSettings: ways.onOpenSettings,
        onOpenTools: ways.onOpenTools,
        onOpenApps: ways.onOpenApps,
        onOpenSkills: ways.onOpenSkills,
      };
      const showSimply = () => {
        navigation.prefer({ navigationMode: 'advanced' });
        onClose();
      };
      const onClassic = () => navigation.showClassic('botProfile');
      return isClassic ? (
        <Screen
          name="BotProfileDrawer"
          {...asWindow}
          props={{ ...props, onOpenLiveScreen: ways.onOpenLive, onAdvanced: showSimply }}
        />
      ) : (
        <Screen
          name="BotSettingsSheet"
          {...asWindow}
          props={{ ...props, onClassic: hasScreen('BotProfileDrawer') ? onClassic : undefined }}
        />
      );
    }

    case 'create': {
      if (isOffline) return null;
      const props = { engine, wave, wave2B, onClose };
      const canSwitch = hasClassic && hasScreen('CreateAssistantModal');
      const onClassic = () => navigation.showClassic('create');
      return isClassic ? (
        <Screen name="CreateAssistantModal" {...asWindow} props={props} />
      ) : (
        <Screen
          name="NewBotSheet"
          {...asWindow}
          props={{ ...props, onClassic: canSwitch ? onClassic : undefined }}
        />
      );
    }

    case 'search':
      return (
        <Screen
          name="GlobalSearch"
          {...asWindow}
          props={{ engine, onClose, onOpenSettings: ways.onOpenSettings }}
        />
      );

    case 'apps': {
      const props = { engine, wave, wave2B, onClose };
      const onClassic = () => navigation.showClassic('apps');
      return isClassic ? (
        <Screen name="AppsMcpModal" {...asWindow} props={props} />
      ) : (
        <Screen
          name="ConnectAppsSheet"
          {...asWindow}
          props={{ ...props, onClassic: hasScreen('AppsMcpModal') ? onClassic : undefined }}
        />
      );
    }

    case 'updates':
      return (
        <AppModal title={t('Обновления и новости')} className="updates473-modal" onClose={onClose}>
          {updates && (
            <Screen name="UpdatesNewsPanel" props={{ ...updates, onRefresh: updates.refresh }} />
          )}
        </AppModal>
      );

    case 'inbox':
      return <Screen name="InboxModal" {...asWindow} props={{ engine, wave: wave2B, onClose }} />;

    case 'profile':
      return (
        <Screen
          name="ProfileToolsModal"
          {...asWindow}
          props={{
            view: profileView,
            engine,
            wave: wave2B,
            onClose,
            onOpenAutomations: ways.onOpenAutomations,
            onOpenGroups: () => navigation.openSettings('groups'),
            onOpenThread: (botId, threadId) => {
              engine.selectThread(botId, threadId);
              onClose();
            },
          }}
        />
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
              onConnected: async () => {
                const isConnected = await engine.checkSession();
                if (isConnected) onClose();
                return isConnected;
              },
            }}
          />
        </AppModal>
      );

    case 'live':
      return (
        <Screen name="LiveScreenModal" {...asWindow} props={{ sessionId: 'primary', onClose }} />
      );

    default:
      return null;
  }
}
