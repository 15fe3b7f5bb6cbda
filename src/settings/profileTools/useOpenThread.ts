import { useWorkspace } from '../../shell/screens/useWorkspace';

/** Shows a conversation in the window's place. */
export function useOpenThread() {
  const { engine, navigation } = useWorkspace();
  return (botId: string, threadId: string) => {
    engine.selectThread(botId, threadId);
    navigation.close();
  };
}
