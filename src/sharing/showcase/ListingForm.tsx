import { type ReactNode, useState } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { TextArea } from '../../shell/kit/TextArea';
import { useAction } from '../../shell/kit/useAction';
import { type AfterLoginIntent, resumeAfterLogin } from './afterLogin';
import { ErrorNotice, getErrorCode } from './ErrorNotice';
import { useOptionalWorkspace } from './useOptionalWorkspace';

interface ListingFormProps {
  title: string;
  /** The label of the text field, which is optional to fill in. Without it there is no field. */
  label?: string | undefined;
  submitLabel: string;
  /**
   * Shown to visitors who have to sign in first. `intent` says what continues after the sign-in.
   */
  why?: string | undefined;
  intent: AfterLoginIntent;
  onSend: (words: string) => Promise<void>;
  onCancel: () => void;
  children?: ReactNode;
}

/** A form with an optional text about a listing. The text stays if sending fails. */
export function ListingForm(props: ListingFormProps) {
  const { title, label, submitLabel, why, intent, onSend, onCancel, children } = props;
  const { t } = useI18n();
  const isSignedIn = useOptionalWorkspace() !== null;
  const [text, setText] = useState('');
  const { run, running, error } = useAction(getErrorCode);
  if (!isSignedIn) return <SignInPrompt {...{ title, why, intent, onCancel }} />;
  return (
    <form
      className="r19-v2-form"
      onSubmit={(event) => {
        event.preventDefault();
        void run('send', () => onSend(text.trim()));
      }}
    >
      <h4>{title}</h4>
      {children}
      {label && (
        <TextArea
          label={label}
          placeholder={t('Необязательно')}
          maxLength={500}
          rows={2}
          value={text}
          onChange={({ target }) => setText(target.value)}
        />
      )}
      <ErrorNotice code={error} />
      <div className="r19-v2-actions">
        <Button type="submit" variant="primary" disabled={running !== null}>
          {running ? t('Отправляем…') : submitLabel}
        </Button>
        <Button variant="ghost" onClick={onCancel}>
          {t('Отмена')}
        </Button>
      </div>
    </form>
  );
}

interface SignInPromptProps {
  title: string;
  why?: string | undefined;
  intent: AfterLoginIntent;
  onCancel: () => void;
}

/** Replaces a form that only signed-in users can send. */
function SignInPrompt({ title, why, intent, onCancel }: SignInPromptProps) {
  const { t } = useI18n();
  return (
    <section className="r19-v2-form">
      <h4>{title}</h4>
      {why && <p>{why}</p>}
      <div className="r19-v2-actions">
        <Button variant="primary" onClick={() => resumeAfterLogin(intent)}>
          {t('Войти по почте')}
        </Button>
        <Button variant="ghost" onClick={onCancel}>
          {t('Отмена')}
        </Button>
      </div>
    </section>
  );
}
