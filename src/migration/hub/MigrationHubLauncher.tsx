import { useEffect, useEffectEvent, useState } from 'react';
import { deviceStorage } from '../../engine/deviceStorage';
import { onPageEvent, type PageEvents } from '../../engine/pageEvents';
import { asRecord } from '../../engine/records/coerce';
import { useStore } from '../../shell/kit/useStore';
import { Screen } from '../../shell/screens/Screen';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { PENDING_HISTORY_KEY } from '../service/pendingHistoryKey';
import { findPlatform } from './platforms';

/**
 * Shows the import window when a page event asks for it. The window stays open if the connection
 * is lost, because it may contain an export that took minutes to read.
 */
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
  const uploadHistory = useEffectEvent(async () => {
    if (deviceStorage.read(PENDING_HISTORY_KEY) === null) return;
    const { uploadPendingHistory } = await import('../service/pendingHistory');
    await uploadPendingHistory((bots ?? []).map(({ id }) => id));
  });
  // Uploads chats of earlier imports that are still stored on this device, in case the engine
  // accepts them now.
  useEffect(() => {
    if (hasBots) uploadHistory().catch(() => {});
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
