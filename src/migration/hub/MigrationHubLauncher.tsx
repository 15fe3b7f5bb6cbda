import { useEffect, useEffectEvent, useState } from 'react';
import { deviceStorage } from '../../engine/deviceStorage';
import { onPageEvent, type PageEvents } from '../../engine/pageEvents';
import { asRecord } from '../../engine/records/coerce';
import { useStore } from '../../shell/kit/useStore';
import { Screen } from '../../shell/screens/Screen';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { KEPT_HISTORY_KEY } from '../service/keptHistoryKey';
import { findPlatform } from './platforms';

/** Opens the window that brings an agent over. One that is open stays as it is: also while the
 * connection is lost, for it may hold an export that took minutes to read. */
export function MigrationHubLauncher() {
  const { engine } = useWorkspace();
  const [opened, setOpened] = useState<PageEvents['tolva:migration-hub'] | null>(null);
  useEffect(
    () =>
      onPageEvent('tolva:migration-hub', (detail) => {
        if (engine.get().authPhase === 'offline') return;
        setOpened((before) => before ?? asRecord(detail));
      }),
    [engine],
  );

  const bots = useStore(engine, (state) => (state.authPhase === 'connected' ? state.bots : null));
  const hasBots = bots !== null && bots.length > 0;
  const deliver = useEffectEvent(async () => {
    if (deviceStorage.read(KEPT_HISTORY_KEY) === null) return;
    const { deliverHistory } = await import('../service/keptHistory');
    await deliverHistory((bots ?? []).map(({ id }) => id));
  });
  // The engine may have a place by now for the chats that wait here.
  useEffect(() => {
    if (hasBots) deliver().catch(() => {});
  }, [hasBots]);

  if (!opened) return null;
  const onClose = () => setOpened(null);
  const initialPlatform = findPlatform(opened.platform)?.id;
  return (
    <Screen
      name="MigrationHubModal"
      as="window"
      onClose={onClose}
      props={{ initialPlatform, initialFile: opened.file, onClose }}
    />
  );
}
