/*
 * Offers the answers to a request for permission: allow once, for the session or always, or deny.
 * The first three call `onChoose` at once, while “deny” only toggles a form whose own button sends
 * the denial. The session and permanent buttons appear only if the card permits them, and both
 * point to the text about their scope. While a choice is being sent, `pressed` holds its key and
 * all the buttons are disabled.
 */
import { useId, useState } from 'react';
import type { MessageCard } from '../../engine/records/types';
import { useI18n } from '../../i18n/I18nProvider';
import { useJustChanged } from '../../shell/kit/useJustChanged';
import { CardButton } from './CardFrame';
import { DenyForm } from './DenyForm';
import type { Choice } from './decision';
import { useCardDraft } from './useCardDraft';

export interface ControlsProps {
  messageId: string;
  card: MessageCard;
  /** The key of the choice that is being sent, see `getChoiceKey`. */
  pressed: string | null;
  /**
   * Called with the user's choice. The parent sends it and reports the progress back through
   * `pressed`.
   */
  onChoose: (choice: Choice) => void;
}

export function PermissionControls({ messageId, card, pressed, onChoose }: ControlsProps) {
  const { t } = useI18n();
  const { fields } = useCardDraft(messageId);
  // A reason typed earlier opens the form at once, so the draft is visible after the chat has been
  // left and opened again. This is only the initial value; the button decides from then on.
  const [isDenying, setIsDenying] = useState(Boolean(fields.reason));
  // A new request id marks the row of buttons as new, also when the card stays mounted and merely
  // asks again.
  const isNew = useJustChanged(card.requestId, '');
  const scopeId = useId();
  const { allowScope } = card;
  const isBusy = pressed !== null;
  const getButtonProps = (control: 'allow' | 'session' | 'always') => ({
    disabled: isBusy,
    isPressed: pressed === control,
    onClick: () => onChoose({ control }),
  });
  return (
    <>
      {allowScope && (
        <p id={scopeId} className="server-card__scope">
          {t('На сессию или всегда: бот сможет {value0}, не спрашивая.', { value0: allowScope })}
        </p>
      )}
      <div className="server-card__actions" data-new={isNew}>
        <CardButton variant="primary" data-approval-r12-allow="" {...getButtonProps('allow')}>
          {t('Разрешить')}
        </CardButton>
        {card.allowSession && (
          <CardButton
            aria-describedby={allowScope && scopeId}
            data-approval-r12-session=""
            {...getButtonProps('session')}
          >
            {t('Разрешить на сессию')}
          </CardButton>
        )}
        {card.allowKey && (
          <CardButton
            variant="ghost"
            title={card.allowKey}
            aria-describedby={allowScope && scopeId}
            data-approval-r12-always=""
            {...getButtonProps('always')}
          >
            {t('Разрешать всегда')}
          </CardButton>
        )}
        <CardButton
          variant="ghost"
          data-approval-r12-deny-open=""
          aria-expanded={isDenying}
          disabled={isBusy}
          isPressed={false}
          onClick={() => setIsDenying(!isDenying)}
        >
          {t('Отклонить')}
        </CardButton>
      </div>
      {isDenying && <DenyForm messageId={messageId} pressed={pressed} onChoose={onChoose} />}
    </>
  );
}
