import { Suspense, useEffect, useMemo } from 'react';
import { reconcileOutbox } from '../../composer/outbox/reconcileOutbox';
import { useI18n } from '../../i18n/I18nProvider';
import type { ToolStep } from '../../shell/engineState/types';
import { Button } from '../../shell/kit/Button';
import { lazyNamed } from '../../shell/kit/lazyNamed';
import { useStore } from '../../shell/kit/useStore';
import { Screen } from '../../shell/screens/Screen';
import { sidePanel } from '../../shell/stores/sidePanel';
import { useChat } from '../ChatParts';
import { ReasoningBlock } from '../message/lazyMessageParts';
import { MessageHeader } from '../message/MessageHeader';
import { QueuedMessage } from '../message/QueuedMessage';
import { useEffectiveToolMode } from '../message/useFeedRows';
import { FirstActions, StarterTip } from './QuickActions';

const ToolStepper = lazyNamed(() => import('../activity/ToolStepper'), 'ToolStepper');
const ThinkingIndicator = lazyNamed(
  () => import('../activity/turnActivity/ThinkingIndicator'),
  'ThinkingIndicator',
);

/** The messages of this thread that have not been sent yet. */
export function OutboxList() {
  const { t } = useI18n();
  const { engine, outbox } = useChat();
  const items = useStore(outbox, (state) => state.items);
  const selection = useStore(engine, (state) => state.selection);
  const messages = useStore(engine, (state) => state.selectedMessages);
  const { visible, acknowledged } = useMemo(() => {
    const ofThread = items.filter(
      (item) => item.threadId === selection?.threadId && item.botId === selection.botId,
    );
    return reconcileOutbox(ofThread, messages);
  }, [items, selection, messages]);
  useEffect(() => {
    // Removes messages from the outbox that the thread already contains. They have arrived, even
    // if the last attempt to send them seemed to fail.
    if (acknowledged.length > 0) void outbox.acknowledge(acknowledged.map((item) => item.sendId));
  }, [acknowledged, outbox]);
  if (visible.length === 0) return null;
  return (
    <section className="message-list outbox-list" aria-label={t('Сообщения в очереди')}>
      {visible.map((item) => (
        <QueuedMessage
          key={item.sendId}
          item={item}
          onRetry={outbox.retry}
          onCancel={outbox.cancel}
        />
      ))}
    </section>
  );
}

/** Names the working bot until the turn has its own steps or text, which show the name. */
function LiveHeader() {
  const { engine } = useChat();
  const hasVisibleAuthor = useStore(engine, ({ busy, selectedStream, selectedMessages }) => {
    const last = selectedMessages.at(-1);
    return !busy || selectedStream.length > 0 || (last?.role === 'bot' && last.kind === 'activity');
  });
  return !hasVisibleAuthor && <MessageHeader />;
}

/**
 * Shows the reasoning while the answer has not started yet. Later the answer itself shows the
 * reasoning.
 */
function LiveReasoning() {
  const { engine } = useChat();
  const reasoning = useStore(engine, (state) => state.liveReasoningSeq65);
  const isAnswering = useStore(engine, (state) => state.selectedStream.length > 0);
  if (!reasoning?.text.trim() || isAnswering) return null;
  return (
    <div className="reasoning-seq65-live" data-reasoning-live-seq65>
      <ReasoningBlock entry={reasoning} live />
    </div>
  );
}

const isWaitingForUser = ({ status, title }: ToolStep) =>
  status === 'running' && title.startsWith('wait_for_person');

/** The tool steps and the activity of the running turn. */
function LiveWork() {
  const { t } = useI18n();
  const { engine } = useChat();
  const mode = useEffectiveToolMode();
  const bot = useStore(engine, (state) => state.selectedBot);
  const steps = useStore(engine, (state) => state.selectedToolSteps);
  const activity = useStore(engine, (state) => state.liveActivity);
  const isSending = useStore(engine, (state) => state.sending);
  const isBusy = useStore(engine, (state) => state.busy);
  const isDetailed = mode === 'detailed';
  return (
    <>
      {isDetailed && <ToolStepper steps={steps} busy={isBusy} />}
      {isDetailed && steps.length > 0 && (
        <Button
          variant="ghost"
          size="sm"
          className="open-activity579"
          onClick={sidePanel.openSidePanelActivity}
        >
          {t('Открыть активность')}
        </Button>
      )}
      {isBusy && !(isDetailed && steps.length > 0) && (
        <ThinkingIndicator
          bot={bot}
          activity={activity}
          sending={isSending}
          steps={mode === 'hidden' ? [] : steps}
        />
      )}
      {bot && steps.some(isWaitingForUser) && (
        <Screen name="HeldBrowserNote" as="background" props={{ botId: bot.id }} />
      )}
    </>
  );
}

/**
 * Everything below the messages: queued messages, unless they stand before the running answer,
 * and the running turn.
 */
export function FeedEnd({ hasOutbox }: { hasOutbox: boolean }) {
  return (
    <>
      <StarterTip />
      <FirstActions />
      {hasOutbox && <OutboxList />}
      <LiveHeader />
      <Suspense fallback={null}>
        <LiveReasoning />
        <LiveWork />
      </Suspense>
    </>
  );
}
