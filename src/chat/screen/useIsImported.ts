import { useStore } from '../../shell/kit/useStore';
import { useChat } from '../ChatParts';

/** Returns true for a chat that was imported from another assistant. Such a chat is read-only. */
export const useIsImported = (): boolean =>
  useStore(useChat().engine, (state) => state.selectedTask?.importedFrom !== undefined);
