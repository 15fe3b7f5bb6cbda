/*
 * Builds the settings page where a user connects AI providers, keys and servers, and also the
 * narrower pages for servers, voice and helpers. The exports at the end render the same component
 * with a fixed `view`, which decides what sections and cards appear. Provider data comes from the
 * engine's store; the page itself remembers only which dialog is open, whether a check is running
 * and whether the first-steps card was dismissed. Child cards and dialogs report back through
 * callbacks that change this state. After a check or a closed key dialog, the page asks the engine
 * to refresh its providers.
 */
import { type ComponentType, useEffect, useRef, useState } from 'react';
import { offersSubscriptions } from '../../engine/records/isInstanceReady';
import type { ProviderInstance } from '../../engine/records/providerTypes';
import { useI18n } from '../../i18n/I18nProvider';
import { useRefreshOnFocus } from '../../shell/kit/useRefreshOnFocus';
import { useStore } from '../../shell/kit/useStore';
import type { SettingsPageProps } from '../../shell/screens/settingsPageProps';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { HelperJobsCard } from '../helpers/HelperJobsCard';
import { HelperModelsCard } from '../helpers/HelperModelsCard';
import { ImageExtrasCard } from '../media/ImageExtrasCard';
import { ImageModelCard } from '../media/ImageModelCard';
import { VideoGenerationCard } from '../media/VideoGenerationCard';
import { VoiceExtrasCard } from '../voice/VoiceExtrasCard';
import { VoiceSettingsCard } from '../voice/VoiceSettingsCard';
import { ByoSubscriptionBanner, OnboardingCard } from './ConnectProviderCards';
import { AddAccountDialog } from './dialogs/AddAccountDialog';
import { AddServerDialog } from './dialogs/AddServerDialog';
import { ProviderDialog } from './dialogs/ProviderDialog';
import { ProviderKeyDialog } from './dialogs/ProviderKeyDialog';
import { getConnectedProviders, pickProviderToConnect, sortProviders } from './filterProviders';
import { KeyGrid, type KeySection } from './KeyGrid';
import { ProviderCard } from './ProviderCard';
import { consumeRequestedProvider } from './requestedProvider';
import { CloudComputerKeyCard } from './servers/CloudComputerKeyCard';
import { CustomServersList } from './servers/CustomServersList';
import { OpenCodeGoKeysCard } from './servers/OpenCodeGoKeysCard';
import { ServersSection } from './servers/ServersSection';
import './providers.css';

/**
 * The part of the page for AI models that is shown. "all" is the whole page; the others are
 * separate entries in the settings.
 */
type AiView = 'all' | 'voice' | 'helpers' | 'servers';

/**
 * The cards below the providers, in this order. A card hides itself if the engine does not
 * support it.
 */
const advancedCards: { id: string; Card: ComponentType; views: AiView[] }[] = [
  { id: 'voice', Card: VoiceSettingsCard, views: ['voice'] },
  { id: 'helperModels', Card: HelperModelsCard, views: ['helpers'] },
  { id: 'imageModel', Card: ImageModelCard, views: ['helpers'] },
  { id: 'openCodeKeys', Card: OpenCodeGoKeysCard, views: [] },
  { id: 'servers', Card: CustomServersList, views: ['servers'] },
  { id: 'cloudComputer', Card: CloudComputerKeyCard, views: ['servers'] },
  { id: 'voiceExtras', Card: VoiceExtrasCard, views: ['voice'] },
  { id: 'helperJobs', Card: HelperJobsCard, views: ['helpers'] },
  { id: 'imageExtras', Card: ImageExtrasCard, views: ['helpers'] },
  { id: 'video', Card: VideoGenerationCard, views: ['helpers'] },
];

/**
 * Source texts for `t`, which translates them at render for the accessible name of the panel. The
 * `Record` type makes the compiler reject a new view that has no title.
 */
const titles: Record<AiView, string> = {
  all: 'ИИ и модели',
  servers: 'Ваши серверы',
  voice: 'Голос и звонки',
  helpers: 'Помощники',
};

/** The settings page for providers, keys, servers, voice and helper models. */
export function AiModelsSettings({
  advanced,
  view = 'all',
}: SettingsPageProps & { view?: AiView }) {
  const { t } = useI18n();
  const { engine, settingsStore } = useWorkspace();
  const instances = useStore(engine, (state) => state.instances);
  const loadError = useStore(engine, (state) => state.sectionErrors.instances);
  // Passed uncalled as a lazy initial value, so React runs it on mount and not on later renders.
  // The id it gives is looked up in `instances`, since `chosen` is still unset then.
  const [openId, setOpenId] = useState(consumeRequestedProvider);
  // Only a fallback: the store's list is searched first, so its newer record wins over this copy.
  // It keeps its value after the dialog closes, because `openId` alone decides whether the dialog
  // is shown.
  const [chosen, setChosen] = useState<ProviderInstance>();
  const [keySection, setKeySection] = useState<KeySection | null>(null);
  // One value for both dialogs, so they cannot be open at the same time.
  const [adding, setAdding] = useState<'server' | 'account' | null>(null);
  const [isChecking, setChecking] = useState(false);
  // Kept only while the page is mounted. The card comes back on the next visit if there is still
  // no provider.
  const [hidesOnboarding, setHidesOnboarding] = useState(false);
  const page = useRef<HTMLDivElement>(null);

  // The servers view has no voice, image or video card, and without `advanced` none of those cards
  // is shown, so their lists are not loaded.
  const needsMediaModels = advanced && view !== 'servers';
  useRefreshOnFocus(settingsStore.loadConfig);
  useEffect(() => {
    if (!needsMediaModels) return;
    void settingsStore.loadVoices();
    void settingsStore.loadMediaModels();
  }, [settingsStore, needsMediaModels]);

  // Also searches the account that the user has just opened. It may be too new for the list, or
  // was removed from it.
  const openInstance = [...instances, chosen].find((one) => one?.instanceId === openId);
  // Sets the id that selects the dialog and the record to use if the list lacks that id. It also
  // serves as `onCreated`, which takes the user from a new account straight to its dialog.
  const open = (instance: ProviderInstance) => {
    setChosen(instance);
    setOpenId(instance.instanceId);
  };
  // While `loadError` is set, an empty list may only mean that loading failed, so the page does
  // not claim that nothing is connected.
  const hasNoProvider = !loadError && getConnectedProviders(instances).length === 0;
  const canSignIn = offersSubscriptions(instances);
  // Opens the provider that suits best. If none can be picked, it scrolls to the provider card,
  // where the user can choose or add one.
  const connect = () => {
    const picked = pickProviderToConnect(sortProviders(instances));
    if (picked) return open(picked);
    page.current?.querySelector('.provider-card')?.scrollIntoView({ behavior: 'smooth' });
  };
  const checkAgain = async () => {
    setChecking(true);
    // Both requests run in parallel, but only the provider list is used here; the configuration is
    // read from its store.
    const [fresh] = await Promise.all([engine.refreshInstances(), settingsStore.loadConfig()]);
    if (needsMediaModels) {
      await Promise.all([settingsStore.loadMediaModels(), settingsStore.loadVoices()]);
    }
    // Comes before the test of `fresh`, so the check also ends when the refresh returned nothing.
    setChecking(false);
    if (!fresh) return;
    // Counts the returned list. `instances` in this closure still has the value from the render in
    // which the button was pressed.
    const value0 = getConnectedProviders(fresh).length;
    engine.setNotice(t('Проверено. Готово к работе: {value0}', { value0 }));
  };

  return (
    <div ref={page} role="tabpanel" className="settings-panel" aria-label={t(titles[view])}>
      {view === 'all' && (
        <>
          {hasNoProvider && <ByoSubscriptionBanner canSignIn={canSignIn} onConnect={connect} />}
          {hasNoProvider && instances.length > 0 && !hidesOnboarding && (
            <OnboardingCard
              canSignIn={canSignIn}
              onConnect={connect}
              onLater={() => setHidesOnboarding(true)}
            />
          )}
          <ProviderCard
            advanced={advanced}
            isChecking={isChecking}
            onCheck={checkAgain}
            onOpen={open}
            onAddServer={() => setAdding('server')}
            onAddAccount={() => setAdding('account')}
          />
          {advanced && <KeyGrid onOpen={setKeySection} />}
        </>
      )}
      {advanced && (view === 'all' || view === 'servers') && (
        <ServersSection onAdd={() => setAdding('server')} />
      )}
      {advanced &&
        advancedCards.map(({ id, Card, views }) =>
          view === 'all' || views.includes(view) ? <Card key={id} /> : null,
        )}
      {openInstance && <ProviderDialog instance={openInstance} onClose={() => setOpenId(null)} />}
      {adding === 'server' && <AddServerDialog onClose={() => setAdding(null)} />}
      {adding === 'account' && (
        <AddAccountDialog onCreated={open} onClose={() => setAdding(null)} />
      )}
      {keySection && (
        <ProviderKeyDialog
          section={keySection[0]}
          label={keySection[1]}
          onClose={() => {
            // `onClose` does not tell whether a key was saved, so the providers are reloaded after
            // a cancel too. The dialog closes without waiting for that.
            setKeySection(null);
            void engine.refreshInstances();
          }}
        />
      )}
    </div>
  );
}

// Parts of this page that are separate entries in the settings.
export const ModelServersSettings = () => <AiModelsSettings advanced view="servers" />;
/**
 * Leaves out the provider list, the key grid and the server section. Only the two cards that name
 * "voice" in `views` remain.
 */
export const VoiceSettings = () => <AiModelsSettings advanced view="voice" />;
/**
 * Five of the ten cards name this view. `openCodeKeys` names no view at all, so it appears only on
 * the whole page.
 */
export const HelperSettings = () => <AiModelsSettings advanced view="helpers" />;
