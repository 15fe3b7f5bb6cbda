/*
 * Shows the library panel once its lazily imported module is there, and hands it the last JSON
 * block of the selected messages.
 */
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { useLazyModule } from './useLazyModule';

/**
 * Defined outside the component, so that each render passes the same function to the hook.
 */
const loadLibrary = () => import('../../content/library/LibraryPanelSeq78');

interface ToolLibraryProps {
  tab: string;
  onClose: () => void;
  onFailure: () => void;
}

/** The saved canvas tools. Data from the thread can fill them. */
export function ToolLibrary({ tab, onClose, onFailure }: ToolLibraryProps) {
  const { engine } = useWorkspace();
  const library = useLazyModule(loadLibrary, true, () => {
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
