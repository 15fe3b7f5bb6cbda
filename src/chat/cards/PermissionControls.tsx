import { useId, useRef, useState } from 'react';
import type { MessageCard } from '../../engine/records/types';
import { useI18n } from '../../i18n/I18nProvider';
import { useFirstMoment } from '../../shell/kit/useFirstMoment';
import { CardButton } from './CardFrame';
import { DenyForm } from './DenyForm';
import type { Choice } from './decision';

export interface ControlsProps {
  card: MessageCard;
  /** The name of the choice that is on its way. */
  pressed: string | null;
  onChoose: (choice: Choice) => void;
}

/** The last button in the last line is "Deny", before and after it was pressed for the first time. */
export function PermissionControls({ card, pressed, onChoose }: ControlsProps) {
  /** The form that takes the place of the buttons, and how high they were; null until it is wanted. */
  const [form, setForm] = useState<{ isOpen: boolean; room: number } | null>(null);
  if (!form?.isOpen) {
    const deny = (room: number) => setForm({ isOpen: true, room });
    const isBack = form !== null;
    return <Buttons {...{ card, pressed, onChoose, isBack }} onDeny={deny} />;
  }
  const cancel = () => setForm({ ...form, isOpen: false });
  return <DenyForm {...{ pressed, onChoose }} room={form.room} onCancel={cancel} />;
}

interface ButtonsProps extends ControlsProps {
  /** They stand where "Cancel" was pressed. */
  isBack: boolean;
  onDeny: (height: number) => void;
}

function Buttons({ card, pressed, onChoose, isBack, onDeny }: ButtonsProps) {
  const { t } = useI18n();
  const controls = useRef<HTMLDivElement>(null);
  const isNew = useFirstMoment(true, !isBack);
  const scopeId = useId();
  const { allowScope } = card;
  const isBusy = pressed !== null;
  const pressOf = (control: 'allow' | 'session' | 'always') => ({
    disabled: isBusy,
    isPressed: pressed === control,
    onClick: () => onChoose({ control }),
  });
  return (
    <div ref={controls} className="server-card__controls">
      {allowScope && (
        <p id={scopeId} className="server-card__scope">
          {t('На сессию или всегда: бот сможет {value0}, не спрашивая.', { value0: allowScope })}
        </p>
      )}
      <div className="server-card__actions" data-new={isNew}>
        <CardButton variant="primary" data-approval-r12-allow="" {...pressOf('allow')}>
          {t('Разрешить')}
        </CardButton>
        {card.allowSession && (
          <CardButton
            aria-describedby={allowScope && scopeId}
            data-approval-r12-session=""
            {...pressOf('session')}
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
            {...pressOf('always')}
          >
            {t('Разрешать всегда')}
          </CardButton>
        )}
        <CardButton
          variant="ghost"
          className="server-card__last"
          autoFocus={isBack}
          data-approval-r12-deny-open=""
          disabled={isBusy}
          isPressed={false}
          onClick={() => onDeny(controls.current?.offsetHeight ?? 0)}
        >
          {t('Отклонить')}
        </CardButton>
      </div>
    </div>
  );
}
