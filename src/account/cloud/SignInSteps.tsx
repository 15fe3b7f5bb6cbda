/*
 * Draws the sign-in form one step at a time: the address, an invite if one is required, the code,
 * and the second factor if the account needs one. `useCloudSignIn` holds the state and sends the
 * requests, and this component turns its `step`, `error` and busy flags into fields and buttons.
 * The address is the exception: the parent holds it, because changing it remounts this component
 * and discards the rest.
 */
import { type FormEvent, type ReactNode, useEffect, useRef } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { InviteSignInSteps } from '../../sharing/InviteSignInSteps';
import { inviteSignInStep } from '../../shell/device/inviteLabels';
import type { PendingInvite } from '../../shell/device/pendingInvites';
import { Button } from '../../shell/kit/Button';
import { FormError } from '../../shell/kit/FormError';
import { Spinner } from '../../shell/kit/Spinner';
import { TextField } from '../../shell/kit/TextField';
import { useBack } from '../../shell/kit/useBack';
import { useFocusAfterBusy } from '../../shell/kit/useFocusAfterBusy';
import { PasskeySignInButton } from '../passkeys/PasskeySignInButton';
import { SecondFactorForm } from '../security/SecondFactorForm';
import { CLOUD_INVITE_INPUT_MAX } from './cloudAuth';
import { codeInLogText } from './codeInLogText';
import { isInviteDeadEnd, signInErrorText } from './signInErrorText';
import { type SignInStep, useCloudSignIn } from './useCloudSignIn';

export interface SignInStepsProps {
  /** The invite that opens after the sign-in. */
  invite: PendingInvite | null;
  /** The engine has no mail server, so the code will only appear in its log. */
  isInLog: boolean;
  /**
   * The text as typed. It is trimmed here only for display.
   */
  email: string;
  /**
   * True once the user has gone back to change the address. It decides whether the address field
   * takes the focus.
   */
  hasChangedEmail: boolean;
  onEmail: (email: string) => void;
  /**
   * The parent clears the pending code and gives this component a new key, so the step, the
   * entered code and late replies for the old address are dropped.
   */
  onChangeEmail: () => void;
  /**
   * Called after the sign-in. Reloads the session and resolves to whether this browser is signed
   * in.
   */
  onConnected: () => Promise<boolean>;
  /**
   * Called when a user without an invite wants the app instead. Undefined if there are no
   * downloads.
   */
  onNoInvite?: (() => void) | undefined;
}

/** The errors that also mark the text field of a step as invalid. */
const fieldErrors: Record<SignInStep, string[]> = {
  email: ['invalid_email'],
  invite: ['invite_format', 'invite_code_invalid'],
  otp: ['invalid_code', 'code_wrong'],
  app: [],
};

export function SignInSteps({
  invite,
  isInLog,
  email,
  hasChangedEmail,
  onEmail,
  onChangeEmail,
  onConnected,
  onNoInvite,
}: SignInStepsProps) {
  const { t } = useI18n();
  // The hook gets neither `invite` nor `isInLog` from the properties. `signIn.invite` is the text
  // typed at the invite step, not the saved invite that opens after the sign-in.
  const signIn = useCloudSignIn(email, onConnected);
  const { step, isBusy, isProven, isVerified, error } = signIn;
  const field = useRef<HTMLInputElement>(null);
  // Focuses the field of each new step. The first address field is left alone so that opening the
  // page does not move the focus, but after a change of address the user expects to type there.
  // The second-factor step does not use this ref, so nothing happens then.
  useEffect(() => {
    if (step !== 'email' || hasChangedEmail) field.current?.focus();
  }, [step, hasChangedEmail]);
  // The buttons are disabled during a request, and a disabled button can lose the focus. The card
  // has `tabIndex` -1, so a script can focus it without adding it to the tab order.
  const card = useFocusAfterBusy<HTMLElement>(isBusy);
  // Back leads to the address step only between that step and the verification. At the address
  // step there is nothing to go back to, and after the verification going back would discard a
  // completed sign-in.
  useBack(step === 'email' || isVerified ? null : onChangeEmail);

  // Makes a submit handler from a request. Without `preventDefault` the browser would load the
  // page anew and lose the form. The promise is not awaited, since the outcome arrives through
  // `signIn`.
  const submit = (send: () => Promise<unknown>) => (event: FormEvent) => {
    event.preventDefault();
    void send();
  };
  // Uses the flag of the sign-in itself. The property of the same name is for the address step,
  // where no code has been requested yet.
  const codeLabel = signIn.isInLog ? t('Код для входа') : t('Код из письма');
  // An error marks the field only if its text can fix it: `code_wrong` marks the code field, while
  // an error outside the list is shown only as a message below the form.
  const isFieldError = error !== null && fieldErrors[step].includes(error);
  // The steps can share one ref because a single step is rendered at a time.
  const fieldProps = { ref: field, error: isFieldError };
  // `isReady` is for input that is known to be incomplete: with five digits the code step passes
  // false and the button stays disabled. The other steps leave it out and rely on the check after
  // submitting.
  const renderSubmitButton = (text: string, isReady = true): ReactNode => (
    <Button variant="primary" type="submit" disabled={isBusy || !isReady}>
      {isBusy && <Spinner />}
      {t(text)}
    </Button>
  );
  // Undefined without `onNoInvite`, so nothing is rendered in either place: below the invite field
  // and next to an error that the user cannot solve with that invite.
  const downloadButton = onNoInvite && (
    <Button variant="ghost" size="sm" onClick={onNoInvite}>
      {t('Нет инвайта? Скачайте Tolva бесплатно')}
    </Button>
  );
  const changeEmailButton = (
    <Button variant="ghost" size="sm" onClick={onChangeEmail}>
      {t('Изменить почту')}
    </Button>
  );

  // At the invite step `isProven` changes the button: a user who has already entered a valid code
  // signs in directly, the others get a code next. The address form has `noValidate`, so a
  // malformed address gives the message of this form and not that of the browser. `webauthn` in
  // its `autoComplete` lets the browser offer passkeys in that field. The passkey button is
  // outside the form, so it does not submit the address.
  return (
    <section ref={card} className="landing574__card" tabIndex={-1} data-cloud-signin={step}>
      {invite && (
        <InviteSignInSteps
          kind={invite.kind}
          current={inviteSignInStep(isVerified ? 'verified' : step)}
        />
      )}
      {step === 'email' && (
        <form onSubmit={submit(signIn.submitEmail)} noValidate>
          <div>
            <h2>{t('Войти в Tolva')}</h2>
            <p>
              {isInLog
                ? t(
                    'Войдите по почте. Писем этот Tolva пока не отправляет: 6-значный код увидит на своём экране его владелец.',
                  )
                : t('Войдите по почте — мы пришлём 6-значный код.')}
            </p>
          </div>
          <TextField
            {...fieldProps}
            label={t('Почта')}
            type="email"
            autoComplete="username webauthn"
            placeholder="anna@example.com"
            value={email}
            onChange={(event) => onEmail(event.target.value)}
          />
          {renderSubmitButton('Продолжить')}
        </form>
      )}
      {step === 'invite' && (
        <form onSubmit={submit(signIn.submitInvite)}>
          <div>
            <h2>{t('Инвайт-код')}</h2>
            <p role="status">
              {t(
                invite?.kind === 'bot'
                  ? 'r20e.need_cloud_invite'
                  : 'Облачный Tolva сейчас по приглашению — введите инвайт-код',
              )}
            </p>
          </div>
          <span className="pill pill--neutral">{email.trim()}</span>
          <TextField
            {...fieldProps}
            label={t('Инвайт-код')}
            placeholder="TOLVA-XXXX-XXXX"
            maxLength={CLOUD_INVITE_INPUT_MAX}
            autoComplete="off"
            autoCapitalize="characters"
            spellCheck={false}
            value={signIn.invite}
            onChange={(event) => signIn.setInvite(event.target.value)}
          />
          {renderSubmitButton(isProven ? 'Войти' : 'Активировать и получить код')}
          <div className="landing574__quiet">
            {changeEmailButton}
            {downloadButton}
          </div>
        </form>
      )}
      {step === 'otp' && (
        <form onSubmit={submit(signIn.submitCode)}>
          <div>
            <h2>{codeLabel}</h2>
            <p role="status">
              {signIn.isInLog
                ? codeInLogText(email.trim())
                : t('Мы отправили 6-значный код на {value0}.', { value0: email.trim() })}
            </p>
          </div>
          <TextField
            {...fieldProps}
            className="landing574__code"
            label={codeLabel}
            placeholder="000000"
            inputMode="numeric"
            autoComplete="one-time-code"
            value={signIn.code}
            onChange={(event) => signIn.setCode(event.target.value)}
          />
          {renderSubmitButton('Войти', signIn.code.length === 6)}
          <div className="landing574__quiet">
            {changeEmailButton}
            <Button variant="ghost" size="sm" disabled={isBusy} onClick={signIn.resend}>
              {t('Отправить код ещё раз')}
            </Button>
          </div>
          {signIn.isResent && (
            <p role="status">
              {signIn.isInLog
                ? t('У владельца на экране теперь новый код.')
                : t('Код отправлен ещё раз.')}
            </p>
          )}
        </form>
      )}
      {step === 'app' && (
        <>
          <p role="status">{t(signInErrorText('second_factor_pending'))}</p>
          <SecondFactorForm isBusy={isBusy} onCode={signIn.submitAppCode} onBack={onChangeEmail} />
        </>
      )}
      {error && (
        <div className="landing574__error">
          <FormError>{t(signInErrorText(error))}</FormError>
          {isInviteDeadEnd(error) && downloadButton}
        </div>
      )}
      {isVerified && invite && <p role="status">{t('r20e.verified')}</p>}
      {step === 'email' && <PasskeySignInButton variant="link" onConnected={onConnected} />}
    </section>
  );
}
