/*
 * Shows a title, a reason and two buttons: one stores the given intent and leaves for the sign-in,
 * the other hands control back through onCancel.
 */
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { type AfterLoginIntent, resumeAfterLogin } from './afterLogin';

interface SignInFirstProps {
  title: string;
  why: string;
  /**
   * Stored in the tab before the page changes. Its slug decides which listing opens afterwards.
   */
  intent: AfterLoginIntent;
  onCancel: () => void;
}

/** Stands in place of a form that only people with an account can send. */
export function SignInFirst({ title, why, intent, onCancel }: SignInFirstProps) {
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
