/*
 * Explains why an account is needed and lets the user either go to the sign-in with a stored
 * intent or cancel, which is left to the parent.
 */
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { type AfterLoginIntent, resumeAfterLogin } from './afterLogin';

interface SignInPromptProps {
  title: string;
  why: string;
  /**
   * Signing in loads a new page and drops component state, so this is what carries over.
   */
  intent: AfterLoginIntent;
  onCancel: () => void;
}

/** Replaces a form that only signed-in users can send. */
export function SignInPrompt({ title, why, intent, onCancel }: SignInPromptProps) {
  const { t } = useI18n();
  return (
    <section className="r19-v2-form">
      <h4>{title}</h4>
      <p>{why}</p>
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
