/*
 * Draws one sign-in attempt from the flow record and the state of useProviderSignIn. FlowState
 * turns the phase into a heading and a line of advice, and below it come the engine's message and
 * output when there are any. The link and the user code appear only while the flow is active, and
 * the form only when needsInput says so. Typed text goes to the hook through setAnswer and is sent
 * by its submit, so no state is kept here.
 */
import { ExternalLink } from 'lucide-react';
import type { ProviderAuthFlow } from '../../../engine/records/providerTypes';
import { useI18n } from '../../../i18n/I18nProvider';
import { Button } from '../../../shell/kit/Button';
import { reveal } from '../../../shell/kit/reveal';
import { Spinner } from '../../../shell/kit/Spinner';
import { TextArea } from '../../../shell/kit/TextArea';
import { Disclosure } from '../dialogs/Disclosure';
import { isAuthFlowActive, needsInput } from './signInRules';
import type { useProviderSignIn } from './useProviderSignIn';

/**
 * FlowState reads this table only after it has ruled out succeeded, waiting and verifying. A new
 * phase therefore needs an entry here or a branch of its own. The texts pass through t when they
 * are drawn.
 */
const endTexts = {
  failed: 'Вход не завершён',
  expired: 'Время входа истекло',
  cancelled: 'Вход отменён',
};

function FlowState({ phase }: ProviderAuthFlow) {
  const { t } = useI18n();
  if (phase === 'succeeded') {
    return (
      <>
        <strong>{t('Подключение подтверждено')}</strong>
        <p>{t('Обновляем список доступных моделей.')}</p>
      </>
    );
  }
  // What is left besides the two active phases is an ended attempt, which offers closing or
  // starting again.
  if (phase !== 'waiting' && phase !== 'verifying') {
    return (
      <>
        <strong>{t(endTexts[phase])}</strong>
        <p>{t('Можно закрыть окно или начать защищённый вход заново.')}</p>
      </>
    );
  }
  // Only waiting and verifying reach this point. They share the spinner and the advice and differ
  // in the heading alone.
  return (
    <>
      <strong>
        <Spinner label={t('Ждём вход')} />
        {phase === 'verifying' ? t('Проверяем подключение') : t('Завершите вход у провайдера')}
      </strong>
      <p>
        {t(
          'Не закрывайте эту страницу до подтверждения. Код и введённые данные не сохраняются в журнале интерфейса.',
        )}
      </p>
    </>
  );
}

/**
 * Without a kind the flow does not say whether a code or an address is expected, so the label
 * names both. Otherwise everything but callback-url counts as a code, which fits because
 * needsInput shows the form for no other kinds than the two pasted-code ones and callback-url.
 */
function getInputLabel({ kind }: ProviderAuthFlow): string {
  if (!kind) return 'Код или адрес возврата, если его просит провайдер';
  return kind === 'callback-url' ? 'Адрес возврата после входа' : 'Код подтверждения';
}

interface AuthFlowProps {
  /**
   * Passed apart from signIn because the hook's own flow can be null, while this component needs
   * one to draw.
   */
  flow: ProviderAuthFlow;
  signIn: ReturnType<typeof useProviderSignIn>;
  /**
   * Disables both buttons, so that neither sending nor cancelling can start while another action
   * runs.
   */
  isBusy: boolean;
  onCancel: () => void;
}

/** The progress of a sign-in, with the field for the code or address from the provider's page. */
export function AuthFlow({ flow, signIn, isBusy, onCancel }: AuthFlowProps) {
  const { t } = useI18n();
  const { answer, setAnswer, isEmailCode, submit } = signIn;
  // The engine may leave the output out. The empty default then hides the details.
  const { output = [] } = flow;
  return (
    <section ref={reveal} className={`auth-flow auth-flow--${flow.phase}`} aria-live="polite">
      <FlowState {...flow} />
      {flow.message && <p data-provider-auth-message="">{flow.message}</p>}
      {output.length > 0 && (
        <Disclosure label={t('Подробности')}>
          <pre data-claude-output="">{output.join('\n')}</pre>
        </Disclosure>
      )}
      {isAuthFlowActive(flow) && flow.authorizationUrl && (
        <a
          className="button button--primary"
          href={flow.authorizationUrl}
          target="_blank"
          rel="noopener noreferrer"
        >
          {t('Открыть страницу входа')}
          <ExternalLink aria-hidden="true" />
        </a>
      )}
      {isAuthFlowActive(flow) && flow.userCode && (
        <p className="auth-flow__code">
          <span>{t('Код для страницы провайдера')}</span>
          <code>{flow.userCode}</code>
        </p>
      )}
      {needsInput(flow) && (
        <form
          className="provider-form"
          onSubmit={(event) => {
            // Without this the browser would submit the form itself and reload the page, losing
            // the sign-in state.
            event.preventDefault();
            void submit();
          }}
        >
          <TextArea
            label={t(getInputLabel(flow))}
            placeholder={t('Вставляйте только после входа у провайдера')}
            autoComplete="off"
            spellCheck={false}
            rows={3}
            value={answer}
            hint={
              isEmailCode && (
                <span role="status" data-provider-email-hint="">
                  {t(
                    'Похоже, это код из письма — он нужен на странице Claude. Введите его там, нажмите Authorize, затем вставьте сюда длинный код вида code#state.',
                  )}
                </span>
              )
            }
            onChange={(event) => setAnswer(event.target.value)}
          />
          <div className="provider-actions">
            <Button
              variant={answer ? 'primary' : 'secondary'}
              type="submit"
              data-provider-auth-submit=""
              disabled={isBusy || isEmailCode || !answer.trim()}
            >
              {t('Подтвердить вход')}
            </Button>
            <Button variant="ghost" disabled={isBusy} onClick={onCancel}>
              {t('Отмена')}
            </Button>
          </div>
        </form>
      )}
    </section>
  );
}
