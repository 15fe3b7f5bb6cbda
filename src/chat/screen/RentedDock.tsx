import { Suspense } from 'react';
import { useStore } from '../../shell/kit/useStore';
import { slots } from '../slots';
import { useChat } from './ChatParts';

/** The terms of a rented bot, above the text field. */
export function RentedDock({ botId }: { botId: string }) {
  const { engine, readiness, view, exits } = useChat();
  const sendErrorRaw = useStore(engine, (state) => state.sendErrorRaw);
  const isBusy = useStore(engine, (state) => state.busy);
  const hasOwnModel = useStore(readiness, (state) => state.switchTarget !== null);
  if (!slots.RentedBotDock) return null;
  const { onConnectAI, onOpenProfile } = exits.get();
  return (
    <Suspense fallback={null}>
      <slots.RentedBotDock
        botId={botId}
        errorRaw={sendErrorRaw}
        busySeq85={isBusy}
        hasOwnModel={hasOwnModel}
        onUseOwnModel={() => {
          readiness.requestOwnModel(true);
          view.set({ isFailoverOpen: true });
        }}
        onConnectModel={onConnectAI}
        onOpenBotSettings={() => onOpenProfile?.()}
        onCreateBot={() =>
          window.dispatchEvent(new CustomEvent('tolva:r19-create', { detail: {} }))
        }
        onReadonly={(isReadOnly) => view.set({ isReadOnly })}
      />
    </Suspense>
  );
}
