import { useEffect, useState } from 'react';
import { hear, type PageEvents } from '../../engine/pageEvents';
import { asRecord } from '../../engine/records/coerce';
import { Screen } from '../../shell/screens/Screen';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { findPlatform } from './platforms';

/** Opens the window that brings an agent over. One that is open stays as it is: also while the
 * connection is lost, for it may hold an export that took minutes to read. */
export function MigrationHubLauncher() {
  const { engine } = useWorkspace();
  const [opened, setOpened] = useState<PageEvents['tolva:migration-hub'] | null>(null);
  useEffect(
    () =>
      hear('tolva:migration-hub', (detail) => {
        if (engine.get().authPhase === 'offline') return;
        setOpened((before) => before ?? asRecord(detail));
      }),
    [engine],
  );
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
