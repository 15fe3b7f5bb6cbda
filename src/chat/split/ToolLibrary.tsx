import { useWorkspace } from '../../shell/screens/useWorkspace';
import { useOnDemand } from './useOnDemand';

const loadLibrary = () => import('../../content/library/LibraryPanelSeq78');

interface ToolLibraryProps {
  tab: string;
  onClose: () => void;
  onFailure: () => void;
}

/** The saved tools, and what the thread can fill them with. */
export function ToolLibrary({ tab, onClose, onFailure }: ToolLibraryProps) {
  const { engine } = useWorkspace();
  const library = useOnDemand(loadLibrary, true, () => {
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
