import { useWorkspace } from '../../shell/screens/useWorkspace';

/** Returns a function that closes the window and opens a thread in the chat. */
export function useOpenThread() {
  const { engine, navigation } = useWorkspace();
  return (botId: string, threadId: string) => {
    engine.selectThread(botId, threadId);
    navigation.close();
  };
}
