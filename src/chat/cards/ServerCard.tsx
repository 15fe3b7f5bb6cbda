/*
 * Shows a question or a permission request from the bot, with one button per answer. A press sends
 * the option and then reloads the thread, and the closed state comes from the reloaded message,
 * not from local state. Repeated options are merged, because the option text is also the React
 * key: "Allow", "Deny", "Allow" gives two buttons.
 */
import { CircleCheck, MessageCircleQuestion, ShieldCheck } from 'lucide-react';
import { requireValue } from '../../engine/errorTexts';
import type { Message } from '../../engine/records/types';
import { approvalButtonLabel } from '../../i18n/approvalButtonLabel';
import { useI18n } from '../../i18n/I18nProvider';
import { useAction } from '../../shell/kit/useAction';
import { useFocusAfterBusy } from '../../shell/kit/useFocusAfterBusy';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { CardButton, CardError, CardFrame, CardState } from './CardFrame';
import { closedCardText, isClosedCard, isPermissionCard } from './cardRules';
import { sendOption } from './decision';

export interface ServerCardProps {
  message: Message;
  botId: string;
  threadId: string;
}

export function ServerCard({ message, botId, threadId }: ServerCardProps) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const { running, run, error } = useAction();
  const isBusy = running !== null;
  const frame = useFocusAfterBusy(isBusy);
  const { card } = message;
  // Has to come after the hooks above, since React needs the same hooks in the same order on every
  // render.
  if (!card) return null;

  // The option text serves as the name of the running action.
  const choose = (option: string) =>
    run(option, async () => {
      // The reload below is reached only if requireValue returns. If it throws, the thread is not
      // reloaded here.
      requireValue(
        await sendOption({ api: engine.api, botId, threadId }, message.id, card, option),
      );
      await engine.loadThread(botId, threadId);
    });

  // The readable text is preferred and the raw answer is the fallback. If neither is set, a closed
  // card shows closedCardText instead.
  const answer = card.answeredText ?? card.answered;
  const isPermission = isPermissionCard(card);
  // The icon for cards that were not applied automatically. An autoApplied card shows a check mark
  // in its place.
  const icon = isPermission ? ShieldCheck : MessageCircleQuestion;
  return (
    <CardFrame
      ref={frame}
      icon={card.autoApplied ? CircleCheck : icon}
      heading={card.title}
      text={card.subtitle}
      aria-busy={isBusy}
    >
      {isClosedCard(card) ? (
        <CardState tone="muted">
          {answer
            ? t('Ответ: {value0}', { value0: approvalButtonLabel(answer) })
            : closedCardText(card)}
        </CardState>
      ) : (
        card.options.length > 0 && (
          <div className="server-card__actions">
            {[...new Set(card.options)].map((option) => (
              <CardButton
                key={option}
                variant={option === 'Deny' ? 'secondary' : 'primary'}
                disabled={isBusy}
                isPressed={isBusy}
                onClick={() => choose(option)}
              >
                {approvalButtonLabel(option)}
              </CardButton>
            ))}
          </div>
        )
      )}
      <CardError>{error}</CardError>
    </CardFrame>
  );
}
