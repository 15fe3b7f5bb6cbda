/*
 * Offers a single button whose action depends on whether a workspace is open. With one, the click
 * claims the demo chats through its engine; without one, it stores an intent for this listing and
 * leaves for the sign-in. useAction supplies both the running state that disables the claim button
 * and the error code for the notice.
 */
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { useAction } from '../../shell/kit/useAction';
import type { Workspace } from '../../shell/screens/useWorkspace';
import { resumeAfterLogin } from './afterLogin';
import { claimDemos } from './demoClaims';
import { ErrorNotice, getErrorCode } from './ErrorNotice';
import { useOptionalWorkspace } from './useOptionalWorkspace';

/** Shown when the free messages are used up. Saves the chat in the user's account. */
export function SaveDemoChat({ slug, onKept }: { slug: string; onKept: () => void }) {
  const { t } = useI18n();
  const account = useOptionalWorkspace();
  const { run, running, error } = useAction(getErrorCode);
  // onKept runs after a truthy result from run, so a failed claim leaves this section on screen
  // with its error and the button for another try.
  const save = async ({ engine }: Workspace) => {
    if (await run('keep', () => claimDemos(engine))) onKept();
  };
  return (
    <section className="r19-demo__keep" data-r19-demo-claim="">
      {!account && <strong>{t('Войти по почте и сохранить эти 3 сообщения')}</strong>}
      <p>{t('Чат перейдёт в ваш аккаунт, а бот останется в вашем списке.')}</p>
      <ErrorNotice code={error} />
      {account ? (
        <Button variant="primary" disabled={running !== null} onClick={() => save(account)}>
          {t('Сохранить чат')}
        </Button>
      ) : (
        <Button
          variant="primary"
          onClick={() => resumeAfterLogin({ view: 'bot', slug, action: 'claim' })}
        >
          {t('Войти по почте и сохранить чат')}
        </Button>
      )}
    </section>
  );
}
