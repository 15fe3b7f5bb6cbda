import { useEffect, useRef } from 'react';
import { deviceStorage } from '../../engine/deviceStorage';
import { loadAfterFirstScreen } from '../../engine/loading/firstScreen';
import { useI18n } from '../../i18n/I18nProvider';
import { linkedThread } from '../boot/threadLink';
import type { EngineState } from '../engineState/types';
import { useStore } from '../kit/useStore';
import type { WorkspaceParts } from '../screens/useWorkspace';

/**
 * Opens the thread that the page's address names. Only needed if the page could not start with
 * it: old and archived threads are not in the bot list.
 */
async function openLinkedThread(engine: EngineState): Promise<void> {
  const { thread } = linkedThread;
  linkedThread.thread = null;
  if (!thread || engine.get().selection?.threadId === thread.threadId) return;
  const { openThread } = await loadAfterFirstScreen(() => import('../screens/openThread'));
  await openThread(engine, thread.botId, thread.threadId);
}

/**
 * Opens the passkey settings for a link from a security mail. The link works once, after the
 * sign-in.
 */
async function followPasskeyLink({ navigation }: WorkspaceParts): Promise<void> {
  if (!/\bs=/.test(window.location.hash)) return;
  (await import('../../account/security/passkeyLink')).openPasskeyLink(navigation);
}

const needsComputerSetup = () =>
  'tolvaDesktop' in window && !deviceStorage.read('tolva-468-computer-setup-v1');

/** The effects of the root component that are not needed at the start. */
export function useDeferredRootEffects(workspace: WorkspaceParts): void {
  const { engine, navigation } = workspace;
  const phase = useStore(engine, (state) => state.authPhase);

  const { language } = useI18n();
  const lastLanguage = useRef(language);
  useEffect(() => {
    if (lastLanguage.current === language) return;
    lastLanguage.current = language;
    // The notice and the texts from the engine are still in the previous language.
    engine.setNotice(null);
    if (engine.get().authPhase === 'connected') void engine.refreshAll();
  }, [engine, language]);

  const isListed = useStore(engine, (state) => !state.loading && state.selection !== null);
  useEffect(() => {
    if (phase === 'connected' && isListed) void openLinkedThread(engine);
  }, [phase, isListed, engine]);

  useEffect(() => {
    if (phase === 'connected') void followPasskeyLink(workspace);
  }, [phase, workspace]);

  useEffect(() => {
    const isReady = phase === 'connected' || phase === 'pairing';
    if (isReady && needsComputerSetup()) navigation.openComputerSetup(true);
  }, [phase, navigation]);
}
