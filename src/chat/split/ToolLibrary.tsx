import type { EngineState } from '../../shell/engineState/types';
import type { loadToolLibrary } from './toolLibrarySlot';
import { useOnDemand } from './useOnDemand';

interface ToolLibraryProps {
  engine: EngineState;
  load: NonNullable<typeof loadToolLibrary>;
  tab: string;
  onClose: () => void;
  onFailure: () => void;
}

/** The saved tools, and what the thread can fill them with. */
export function ToolLibrary({ engine, load, tab, onClose, onFailure }: ToolLibraryProps) {
  const library = useOnDemand(load, true, () => {
    onClose();
    onFailure();
  });
  if (!library) return null;
  const { selectedMessages, cloudSession } = engine.get();
  return (
    <library.LibraryPanelSeq78
      onClose={onClose}
      initialTab={tab}
      threadJson={library.lastJsonBlock(selectedMessages)}
      accountId={cloudSession?.accountId ?? null}
    />
  );
}
