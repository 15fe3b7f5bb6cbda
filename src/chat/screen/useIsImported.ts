import { useStore } from '../../shell/kit/useStore';
import { useChat } from '../ChatParts';

/** Whether the chat was held with another assistant. It is here to read: nothing can be said in it. */
export const useIsImported = (): boolean =>
  useStore(useChat().engine, (state) => state.selectedTask?.importedFrom !== undefined);
