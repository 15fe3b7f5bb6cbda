import { setPendingCreateIntent } from '../../bots/manage/create/pendingCreateIntent';
import { emitPageEvent } from '../../engine/pageEvents';
import { useStore } from '../../shell/kit/useStore';
import { Screen } from '../../shell/screens/Screen';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { useChat } from '../ChatParts';

/** Shows why a lent bot does not answer, or soon will not, and what the guest can do. */
export function RentedDock({ botId }: { botId: string }) {
  const { engine, readiness, view, composer } = useChat();
  const { callbacks } = useWorkspace();
  const sendErrorRaw = useStore(engine, (state) => state.sendErrorRaw);
  const isBusy = useStore(engine, (state) => state.busy);
  const hasOwnModel = useStore(readiness, (state) => state.switchTarget !== null);
  const { onConnectAI, onOpenBot } = callbacks;
  const threadId = useStore(engine, ({ selection }) => selection?.threadId ?? '');
  const isReadOnly = useStore(view, (state) => state.isReadOnly);
  // Reads the draft only if the chat is read-only, so that typing causes no render.
  const draft = useStore(composer, ({ drafts }) => (isReadOnly && drafts[threadId]) || '');
  return (
    <Screen
      name="RentedBotDock"
      as="background"
      props={{
        botId,
        errorRaw: sendErrorRaw,
        busySeq85: isBusy,
        draft,
        hasOwnModel,
        onUseOwnModel: () => {
          readiness.requestOwnModel(true);
          view.set({ isFailoverOpen: true });
        },
        onConnectModel: onConnectAI,
        onOpenBotSettings: () => onOpenBot(),
        onCreateBot: (templateId?: string) => {
          // An empty id opens the list of all templates.
          setPendingCreateIntent({ templateId: templateId ?? '' });
          emitPageEvent('tolva:r19-create', {});
        },
        onReadonly: (isReadOnly: boolean) => view.set({ isReadOnly }),
      }}
    />
  );
}
