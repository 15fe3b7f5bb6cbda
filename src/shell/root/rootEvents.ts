import { setPendingCreateIntent } from '../../bots/manage/create/pendingCreateIntent';
import { dedupeInFlight } from '../../engine/callApi';
import { loadWithTexts } from '../../engine/loading/firstScreen';
import { emitPageEvent, onPageEvents } from '../../engine/pageEvents';
import { asRecord } from '../../engine/records/coerce';
import { isR18UiOn } from '../device/useR18Ui';
import type { EngineState } from '../engineState/types';
import { lazyFunctions } from '../screens/lazyFunctions';
import type { Navigation } from '../screens/navigation';
import { sidePanel } from '../stores/sidePanel';

/** Opens the live screen of the selected bot, wherever its computer is. */
async function openLiveScreen(engine: EngineState, navigation: Navigation): Promise<void> {
  const botId = engine.get().selectedBot?.id;
  if ((await lazyFunctions.liveScreen.openLiveScreenForBot(botId)) === 'legacy')
    navigation.open('live');
}

/**
 * Starts a new chat if the page has no context meter. The meter normally does this, but the
 * automations and rooms have none.
 */
async function startFreshWithoutMeter(engine: EngineState): Promise<void> {
  if (document.querySelector('.context-meter')) return;
  const load = () => import('../../chat/tools/context/createContextActions');
  const actions = (await loadWithTexts(load)).createContextActions(engine);
  await actions.startFresh();
  const { error } = actions.get();
  if (error) engine.setNotice(error);
}

/**
 * Handles the `tolva:` events with which other screens ask the root component for something.
 * Returns a function that stops it.
 */
export function listenToRootEvents(engine: EngineState, navigation: Navigation): () => void {
  const showLiveScreen = () => openLiveScreen(engine, navigation);
  return onPageEvents({
    'tolva:open-settings': (detail) => {
      const { tab } = asRecord(detail);
      navigation.openSettings(typeof tab === 'string' && tab ? tab : undefined);
    },
    'tolva:open-bot-settings': () => navigation.open('botProfile'),
    'tolva:open-apps-589': () => navigation.open('apps'),
    'tolva:open-files-589': sidePanel.openSidePanelFiles,
    'tolva:open-files-panel-590': sidePanel.openSidePanelFiles,
    'tolva:open-memory-590': () => navigation.openTools('memory'),
    'tolva:open-workspace-files-590': () => navigation.openTools('files'),
    'tolva:open-automations-590': navigation.openAutomations,
    'tolva:open-computer-590': () => sidePanel.openSidePanelComputer(),
    'tolva:open-activity-590': sidePanel.openSidePanelActivity,
    'tolva:start-fresh': () =>
      dedupeInFlight(`start-fresh ${engine.get().selectedBot?.id}`, () =>
        startFreshWithoutMeter(engine),
      ),
    'tolva:open-access': () => emitPageEvent('tolva:r19', { view: 'access' }),
    'tolva:open-live-screen': showLiveScreen,
    'tolva:open-live-screen-full-577': showLiveScreen,
    'tolva:signed-out': (detail) => {
      // The next person must not find the dialog that was open during the sign-out.
      if (asRecord(detail).reason === 'signed-out') navigation.close();
    },
    'tolva:open-phone-pairing': () => navigation.open('pairing'),
    'tolva:open-computer-setup': (detail) =>
      navigation.openComputerSetup(Boolean(asRecord(detail).autoConnect)),
    'tolva:desktop-first-run': () => navigation.openComputerSetup(true),
    'tolva:r19-create': (detail) => {
      // The classic interface cannot create a bot for a task.
      if (!isR18UiOn()) return;
      const { task } = asRecord(detail);
      if (typeof task === 'string' && task) setPendingCreateIntent({ task });
      navigation.requestCreateBot();
    },
    'tolva:seq60-show-main-bot': (detail) => {
      if (typeof detail === 'boolean') navigation.savePreferences({ showMainBot: detail });
    },
  });
}
