import { type ReactNode, useState } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { TextArea } from '../../shell/kit/TextArea';
import { useAction } from '../../shell/kit/useAction';
import type { AfterLoginIntent } from './afterLogin';
import { FailureNotice, failureCode } from './FailureNotice';
import { SignInFirst } from './SignInFirst';
import { useAccount } from './useAccount';

interface ListingFormProps {
  title: string;
  /** What the words are for, which may stay away. */
  label: string;
  submitLabel: string;
  /** Told to who has no account yet, and what goes on after the sign-in. */
  why: string;
  intent: AfterLoginIntent;
  onSend: (words: string) => Promise<void>;
  onCancel: () => void;
  children: ReactNode;
}

/** Tells somebody a few words about a bot of the showcase. They stay until they have arrived. */
export function ListingForm(props: ListingFormProps) {
  const { title, label, submitLabel, why, intent, onSend, onCancel, children } = props;
  const { t } = useI18n();
  const isSignedIn = useAccount() !== null;
  const [words, setWords] = useState('');
  const { run, running, error } = useAction(failureCode);
  if (!isSignedIn) return <SignInFirst {...{ title, why, intent, onCancel }} />;
  return (
    <form
      className="r19-v2-form"
      onSubmit={(event) => {
        event.preventDefault();
        void run('send', () => onSend(words.trim()));
      }}
    >
      <h4>{title}</h4>
      {children}
      <TextArea
        label={label}
        placeholder={t('Необязательно')}
        maxLength={500}
        rows={2}
        value={words}
        onChange={({ target }) => setWords(target.value)}
      />
      <FailureNotice code={error} />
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
