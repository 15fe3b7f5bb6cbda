import { type FormEvent, useId, useState } from 'react';
import type { MessageCard } from '../../engine/records/types';
import { useI18n } from '../../i18n/I18nProvider';
import { CardButton } from './CardFrame';
import type { Choice } from './decision';

export interface ControlsProps {
  card: MessageCard;
  /** The name of the choice that is on its way. */
  pressed: string | null;
  onChoose: (choice: Choice) => void;
}

export function PermissionControls({ card, pressed, onChoose }: ControlsProps) {
  const { t } = useI18n();
  const [isDenyOpen, setIsDenyOpen] = useState(false);
  const scopeId = useId();
  const { allowScope } = card;
  const isBusy = pressed !== null;
  const pressOf = (control: 'allow' | 'session' | 'always') => ({
    disabled: isBusy,
    isPressed: pressed === control,
    onClick: () => onChoose({ control }),
  });

  return (
    <>
      <div className="server-card__actions">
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
          aria-expanded={isDenyOpen}
          data-approval-r12-deny-open=""
          disabled={isBusy}
          isPressed={false}
          onClick={() => setIsDenyOpen(!isDenyOpen)}
        >
          {t(isDenyOpen ? 'Отмена' : 'Отклонить')}
        </CardButton>
      </div>
      {allowScope && (
        <p id={scopeId} className="server-card__scope">
          {t(
            '«Разрешить на сессию» и «Разрешать всегда» значат больше, чем эта карточка: бот сможет {value0}, не спрашивая.',
            { value0: allowScope },
          )}
        </p>
      )}
      {isDenyOpen && <DenyForm pressed={pressed} onChoose={onChoose} />}
    </>
  );
}

function DenyForm({ pressed, onChoose }: Omit<ControlsProps, 'card'>) {
  const { t } = useI18n();
  const [reason, setReason] = useState('');
  const label = t('Причина (необязательно) — бот её увидит');
  const submit = (event: FormEvent) => {
    event.preventDefault();
    onChoose({ control: 'deny', reason });
  };
  return (
    <form className="server-card__form" onSubmit={submit}>
      <input
        // biome-ignore lint/a11y/noAutofocus: the user has just asked for this field
        autoFocus
        className="text-input"
        aria-label={label}
        placeholder={label}
        maxLength={500}
        value={reason}
        disabled={pressed !== null}
        data-approval-r12-reason=""
        onChange={(event) => setReason(event.target.value)}
      />
      <CardButton
        type="submit"
        disabled={pressed !== null}
        isPressed={pressed === 'deny'}
        data-approval-r12-deny=""
      >
        {t('Отклонить')}
      </CardButton>
      <small className="server-card__scope">
        {t('Ещё не отклонено: нажмите «Отклонить» ещё раз.')}
      </small>
    </form>
  );
}
