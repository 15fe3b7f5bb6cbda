/*
 * Deletes a bot for good after two steps: a warning, then a form where its exact name has to be
 * typed. The dialog owns the step, the request and its error; the form owns the typed text and
 * hands it over on submit. The busy state comes from the engine store and blocks typing,
 * submitting and closing. Success closes the dialog through the parent, while a failure leaves the
 * form in place for another try.
 */
import { type FormEvent, useEffect, useRef, useState } from 'react';
import type { Bot } from '../../../engine/records/types';
import { useI18n } from '../../../i18n/I18nProvider';
import { AppModal } from '../../../shell/kit/AppModal';
import { Button } from '../../../shell/kit/Button';
import { FormError } from '../../../shell/kit/FormError';
import { Spinner } from '../../../shell/kit/Spinner';
import { TextField } from '../../../shell/kit/TextField';
import { useAction } from '../../../shell/kit/useAction';
import { useStore } from '../../../shell/kit/useStore';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import { confirmNameMatches, deleteForeverErrorText, getExactName } from './archiveTexts';
import './archive.css';

interface DeleteBotForeverDialogProps {
  bot: Bot;
  onClose: () => void;
}

function DeleteWarning({ onClose, onNext }: { onClose: () => void; onNext: () => void }) {
  const { t } = useI18n();
  const nextButton = useRef<HTMLButtonElement>(null);
  // Puts the focus inside the dialog on the button that leads to the second step; nothing is
  // deleted by pressing it.
  useEffect(() => nextButton.current?.focus(), []);
  return (
    <>
      <p>
        {t(
          'Все чаты, память, инструкции и файлы этого бота будут удалены навсегда и больше нигде не учтутся. Отменить это нельзя.',
        )}
      </p>
      <footer className="dialog-actions">
        <Button variant="ghost" data-delete677-cancel="" onClick={onClose}>
          {t('Отмена')}
        </Button>
        <Button ref={nextButton} data-delete677-next="" onClick={onNext}>
          {t('Продолжить к удалению (Шаг 1/2)')}
        </Button>
      </footer>
    </>
  );
}

interface ConfirmNameFormProps extends DeleteBotForeverDialogProps {
  /** Resolves to true if the bot was deleted. */
  onDelete: (typed: string) => Promise<boolean>;
  isBusy: boolean;
  error: string | null;
  onType: () => void;
}

function ConfirmNameForm({ bot, onClose, onDelete, isBusy, error, onType }: ConfirmNameFormProps) {
  const { t } = useI18n();
  const [typed, setTyped] = useState('');
  const input = useRef<HTMLInputElement>(null);
  // The form is mounted when the second step begins, so the focus moves on from the button that
  // has just disappeared.
  useEffect(() => input.current?.focus(), []);
  // The label shows this same value that the input is checked against, so the user is asked for
  // exactly what will be accepted. For 'Ada', neither 'ada' nor 'Ada ' with a trailing space
  // matches.
  const name = getExactName(bot);
  const isMatch = confirmNameMatches(typed, name);

  async function submit(event: FormEvent): Promise<void> {
    // Without this the browser would submit the form itself and reload the page.
    event.preventDefault();
    // Repeats the button's condition, because a submit event can arrive without a click on the
    // button.
    if (!isMatch || isBusy) return;
    // The field is disabled during the request and can lose the focus, so a failure gives it back.
    // The typed name is kept, which allows a retry without typing it again. After a success the
    // dialog is closing and needs no focus.
    if (!(await onDelete(typed))) input.current?.focus();
  }

  return (
    <form onSubmit={submit}>
      <TextField
        ref={input}
        id={`delete677-${bot.id}`}
        data-delete677-input=""
        className="delete677__input"
        label={
          <span className="delete677__label">
            {t('Введите точное имя бота «{value0}» для подтверждения', { value0: name })}
          </span>
        }
        autoComplete="off"
        autoCapitalize="off"
        autoCorrect="off"
        spellCheck={false}
        disabled={isBusy}
        value={typed}
        onChange={(event) => {
          setTyped(event.target.value);
          // Lets the parent drop the last error, which belonged to the earlier attempt.
          onType();
        }}
      />
      {error && <FormError data-delete677-error="">{error}</FormError>}
      <footer className="dialog-actions">
        <Button variant="ghost" data-delete677-cancel="" disabled={isBusy} onClick={onClose}>
          {t('Отмена')}
        </Button>
        <Button
          variant="danger"
          type="submit"
          data-delete677-confirm=""
          disabled={!isMatch || isBusy}
        >
          {isBusy && <Spinner />}
          {t('Удалить навсегда')}
        </Button>
      </footer>
    </form>
  );
}

export function DeleteBotForeverDialog({ bot, onClose }: DeleteBotForeverDialogProps) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  // Only moves forward. Going through the warning again takes a newly mounted dialog.
  const [step, setStep] = useState<1 | 2>(1);
  const isBusy = useStore(engine, (state) => state.archiveBusy676 === bot.id);
  const { run, error, setError } = useAction(deleteForeverErrorText);

  async function deleteBot(typed: string): Promise<boolean> {
    // The engine gets the typed text along with the id, for example 'ada' and 'Ada', and not
    // merely the fact that the names matched.
    const isDeleted = await run('delete', () => engine.deleteBotPermanently677(bot.id, typed));
    // Closing depends on success: the parent removes the dialog here, and with it the typed name
    // and any error.
    if (isDeleted) onClose();
    return isDeleted;
  }

  return (
    <AppModal
      className="delete677"
      title={t('Удалить бота «{value0}» навсегда?', { value0: bot.name })}
      eyebrow={step === 1 ? t('Шаг 1 из 2') : t('Шаг 2 из 2')}
      onClose={() => !isBusy && onClose()}
    >
      <div data-delete677-dialog={bot.id} data-delete677-step={step}>
        {step === 1 ? (
          <DeleteWarning onClose={onClose} onNext={() => setStep(2)} />
        ) : (
          <ConfirmNameForm
            bot={bot}
            onClose={onClose}
            onDelete={deleteBot}
            isBusy={isBusy}
            error={error}
            onType={() => setError(null)}
          />
        )}
      </div>
    </AppModal>
  );
}
