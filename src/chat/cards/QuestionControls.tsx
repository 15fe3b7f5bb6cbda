/*
 * Lets the user answer a bot's question with one of the offered options or with typed text. Both
 * ways end in `onChoose`, and `pressed` disables everything while an answer is being sent. The
 * typed text lives in the draft of the message, not in the state of this component.
 */
import type { FormEvent } from 'react';
import { asSentText } from '../../engine/records/coerce';
import { approvalButtonLabel } from '../../i18n/approvalButtonLabel';
import { useI18n } from '../../i18n/I18nProvider';
import { CardButton } from './CardFrame';
import { getChoiceKey } from './decision';
import type { ControlsProps } from './PermissionControls';
import { useCardDraft } from './useCardDraft';

/**
 * An option goes out exactly as the card gave it, and only its label is adapted. Repeated options
 * are shown once, because the text is also the React key.
 */
export function QuestionControls({ messageId, card, pressed, onChoose }: ControlsProps) {
  const { t } = useI18n();
  const { fields, change } = useCardDraft(messageId);
  const answer = asSentText(fields.answer);
  const isBusy = pressed !== null;
  // The field keeps the spaces as typed; only the sent text is trimmed.
  const text = answer.trim();
  const submit = (event: FormEvent) => {
    event.preventDefault();
    // The disabled button is not enough, since a submit event can reach the form without it. Blank
    // input is dropped here.
    if (text) onChoose({ control: 'answer', text });
  };

  return (
    <>
      {card.options.length > 0 && (
        <div className="server-card__actions">
          {[...new Set(card.options)].map((option) => (
            <CardButton
              key={option}
              disabled={isBusy}
              isPressed={pressed === getChoiceKey({ control: 'option', text: option })}
              data-approval-r12-option={option}
              onClick={() => onChoose({ control: 'option', text: option })}
            >
              {approvalButtonLabel(option)}
            </CardButton>
          ))}
        </div>
      )}
      <form className="server-card__form" onSubmit={submit}>
        <input
          className="text-input"
          aria-label={t('Ваш ответ…')}
          placeholder={t('Ваш ответ…')}
          maxLength={4000}
          autoComplete="off"
          value={answer}
          disabled={isBusy}
          data-approval-r12-text=""
          onChange={(event) => change({ answer: event.target.value })}
        />
        <CardButton
          type="submit"
          variant="primary"
          disabled={isBusy || !text}
          isPressed={pressed === 'answer'}
          data-approval-r12-send=""
        >
          {t('Ответить')}
        </CardButton>
      </form>
    </>
  );
}
