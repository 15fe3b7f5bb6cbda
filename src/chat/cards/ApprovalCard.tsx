/*
 * Shows a bot's request for permission or its question, and sends the user's decision. The
 * controls report a choice to `decide`, which sends it and either stores it as the decision, shows
 * an error or leaves the card open. A settled card shows a line of text in place of its controls.
 * It is settled by a decision made here, or by what the message itself says once the thread has
 * been loaded.
 */
import { MessageCircleQuestion, ShieldCheck } from 'lucide-react';
import { useState } from 'react';
import { offlineAsFailure } from '../../engine/endpoints/callFeatureApi';
import type { Message } from '../../engine/records/types';
import { useI18n } from '../../i18n/I18nProvider';
import { Pill } from '../../shell/kit/Pill';
import { useAction } from '../../shell/kit/useAction';
import { useFocusAfterBusy } from '../../shell/kit/useFocusAfterBusy';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { CardError, CardFrame, CardState } from './CardFrame';
import { closedCardText, isClosedCard, isPermissionCard, proposalToolLabel } from './cardRules';
import {
  type Choice,
  choiceText,
  decisionErrorText,
  getChoiceKey,
  isAskedAgain,
  isDecidedElsewhere,
  sendChoice,
} from './decision';
import { PermissionControls } from './PermissionControls';
import { QuestionControls } from './QuestionControls';
import { useDraftRemoval } from './useCardDraft';
import { useMarkVisibleCard } from './useMarkVisibleCard';

export interface ApprovalCardProps {
  message: Message;
  botId: string;
  threadId: string;
}

interface Decision {
  /** A card that asks again has another request. */
  requestId: string | undefined;
  /**
   * `elsewhere` means that the request was already decided, without this card knowing the choice.
   */
  choice: Choice | 'elsewhere';
}

export function ApprovalCard({ message, botId, threadId }: ApprovalCardProps) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const { running, run, error, setError } = useAction();
  const [decision, setDecision] = useState<Decision | null>(null);
  const frame = useFocusAfterBusy(running !== null);
  const { card } = message;
  const { requestId } = card ?? {};
  // A decision counts only for the request it was made for. After a decision on `r`, a card that
  // changes to request `s` is open again without any reset of the state.
  const decided = decision?.requestId === requestId ? (decision?.choice ?? null) : null;
  // A message without a card counts as settled, so that the hooks below can run before the early
  // return. They must stay above it, since React needs the same hooks in each render.
  const isSettled = decided !== null || !card || isClosedCard(card);
  useMarkVisibleCard(frame, !isSettled);
  useDraftRemoval(message.id, isSettled);
  if (!card) return null;

  const isPermission = isPermissionCard(card);

  // The key of the choice becomes `running`, by which the controls know which button to mark as
  // pressed. An answer that asks again stores nothing and sets no error, so the controls stay.
  const decide = (choice: Choice) =>
    run(getChoiceKey(choice), async () => {
      const cardContext = { api: engine.api, botId, threadId };
      const result = await offlineAsFailure(sendChoice(cardContext, card, choice));
      const isElsewhere = isDecidedElsewhere(result);
      // A second click may arrive before the card renders again. The first decision counts.
      if (isElsewhere)
        setDecision((before) =>
          before?.requestId === requestId ? before : { requestId, choice: 'elsewhere' },
        );
      else if (!result.ok) setError(decisionErrorText(result.status, result.error));
      else if (!isAskedAgain(result)) setDecision({ requestId, choice });
      // This runs after failures as well, so the card can catch up with the thread. It is not
      // awaited: the buttons need not wait for the loading.
      void engine.loadThread(botId, threadId);
    });

  // A decision made here comes first, because the message may not reflect it yet.
  const settledText = () => {
    if (!decided) return closedCardText(card);
    return decided === 'elsewhere' ? t('Уже решено в другом окне') : choiceText(decided, card);
  };

  return (
    <CardFrame
      ref={frame}
      icon={isPermission ? ShieldCheck : MessageCircleQuestion}
      heading={card.title}
      text={card.subtitle}
      badge={isPermission && card.tool && <Pill>{proposalToolLabel(card.tool)}</Pill>}
      className={`approval-r12 ${isSettled ? 'is-settled' : ''}`.trim()}
      data-approval-r12={card.requestId}
      data-approval-r12-kind={isPermission ? 'permission' : 'question'}
      aria-busy={running !== null}
    >
      {isSettled ? (
        <CardState tone={decided ? 'success' : 'muted'} data-approval-r12-settled="">
          {settledText()}
        </CardState>
      ) : isPermission ? (
        <PermissionControls
          messageId={message.id}
          card={card}
          pressed={running}
          onChoose={decide}
        />
      ) : (
        <QuestionControls messageId={message.id} card={card} pressed={running} onChoose={decide} />
      )}
      <CardError data-approval-r12-error="">{error}</CardError>
    </CardFrame>
  );
}
