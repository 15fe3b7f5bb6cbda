import { useEffect, useRef } from 'react';
import { deviceStorage } from '../../engine/deviceStorage';
import { useI18n } from '../../i18n/I18nProvider';
import { followThreadLink } from '../boot/followThreadLink';
import { useStore } from '../kit/useStore';
import type { WorkspaceParts } from '../screens/useWorkspace';

/** A link in a security mail leads to the passkeys; it counts once, after the sign-in. */
async function followPasskeyLink({ navigation }: WorkspaceParts): Promise<void> {
  if (!/\bs=/.test(window.location.hash)) return;
  (await import('../../account/security/passkeyLink')).followPasskeyLink(navigation);
}

const needsComputerSetup = () =>
  'tolvaDesktop' in window && !deviceStorage.read('tolva-468-computer-setup-v1');

/** What the root does beside drawing, and nobody waits for at the start. */
export function useLateRootEffects(workspace: WorkspaceParts): void {
  const { engine, navigation } = workspace;
  const phase = useStore(engine, (state) => state.authPhase);

  const { language } = useI18n();
  const spoken = useRef(language);
  useEffect(() => {
    if (spoken.current === language) return;
    spoken.current = language;
    // Both hold sentences in the language of the time: what the engine has told, and the notice.
    engine.setNotice(null);
    if (engine.get().authPhase === 'connected') void engine.refreshAll();
  }, [engine, language]);

  const isListed = useStore(engine, (state) => !state.loading && state.selection !== null);
  useEffect(() => {
    if (phase === 'connected' && isListed) void followThreadLink(engine);
  }, [phase, isListed, engine]);

  useEffect(() => {
    if (phase === 'connected') void followPasskeyLink(workspace);
  }, [phase, workspace]);

  useEffect(() => {
    const isReady = phase === 'connected' || phase === 'pairing';
    if (isReady && needsComputerSetup()) navigation.openComputerSetup(true);
  }, [phase, navigation]);
}
