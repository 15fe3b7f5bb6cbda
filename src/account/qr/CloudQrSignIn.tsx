/*
 * Shows the computer's side of the QR sign-in as one section whose content follows the state of
 * useQrSignIn. A click on start leads from idle through starting to showing, where QrTicketView
 * takes over; the other kinds are shown as a line of text, with buttons where the user can act.
 * Leaving the flow resets the hook first and then, on pages with e-mail sign-in, moves the user to
 * that form. The Russian texts are also the keys that t translates.
 */
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { Spinner } from '../../shell/kit/Spinner';
import { QrTicketView } from './QrTicketView';
import { type QrSignInState, useQrSignIn } from './useQrSignIn';
import './CloudQrSignIn.css';

interface CloudQrSignInProps {
  /**
   * Called after the sign-in. Reloads the session and resolves to whether this browser is signed
   * in.
   */
  onConnected: () => Promise<boolean>;
  /** Opens the form for the e-mail address if it is not on the page yet. */
  onUseEmail?: () => void;
  /** Whether this page offers the sign-in by e-mail. */
  hasEmail?: boolean;
}

const textsWithEmail = {
  unavailable: 'Вход по QR пока недоступен. Войдите по email-коду — это займёт минуту.',
  offline: 'Нет связи с сервером. Обновите QR или войдите по email-коду.',
  failed: 'Не удалось войти по QR. Попробуйте ещё раз или войдите по email-коду.',
};
/**
 * The type forces both sets to have the same keys, so getStateText can use either. These texts
 * must not mention e-mail, because they are for pages without that form.
 */
const textsWithoutEmail: typeof textsWithEmail = {
  unavailable: 'Вход по QR пока недоступен. Войдите по коду подключения.',
  offline: 'Не удаётся связаться с Tolva. Проверьте соединение и повторите.',
  failed: 'Не получилось. Попробуйте ещё раз.',
};

function getStateText(state: QrSignInState, texts: typeof textsWithEmail): string | null {
  switch (state.kind) {
    case 'starting':
      return 'Готовим QR-код…';
    case 'approved':
      return 'Вход подтверждён — открываем Tolva…';
    case 'expired':
      return 'Этот QR-код устарел.';
    case 'unavailable':
      return texts.unavailable;
    case 'error':
      return state.isOffline ? texts.offline : texts.failed;
    // Covers idle and showing, which have their own content instead of a line of text.
    default:
      return null;
  }
}

/** Waits until the e-mail form has rendered. */
const focusEmail = () =>
  setTimeout(() => document.querySelector<HTMLInputElement>('input[type="email"]')?.focus(), 30);

/** Signs in this computer with a phone that is already signed in. */
export function CloudQrSignIn({ onConnected, onUseEmail, hasEmail = true }: CloudQrSignInProps) {
  const { t } = useI18n();
  const { state, start, reset } = useQrSignIn(onConnected);
  const { kind } = state;
  const cancel = () => {
    reset();
    // Without an e-mail form, the reset alone brings back the idle button. Otherwise the form is
    // opened before the focus is requested, since its field may not exist until then.
    if (!hasEmail) return;
    onUseEmail?.();
    focusEmail();
  };
  const text = getStateText(state, hasEmail ? textsWithEmail : textsWithoutEmail);
  // In these two states the user can only wait, so they get a spinner and no buttons. An
  // unavailable sign-in has no retry button either, only the one that leaves the flow.
  const isBusy = kind === 'starting' || kind === 'approved';
  return (
    <section
      className="cloudqr-r15"
      aria-label={t('Вход по QR с телефона')}
      data-cloudqr-r15={kind}
    >
      {kind === 'idle' && <Button onClick={start}>{t('Войти с телефона (QR)')}</Button>}
      {kind === 'showing' && <QrTicketView {...state} />}
      {text && (
        <p role={kind === 'error' ? 'alert' : 'status'}>
          {isBusy && <Spinner />}
          {t(text)}
        </p>
      )}
      {kind !== 'idle' && !isBusy && (
        <div className="cloudqr-r15__actions">
          {kind === 'expired' && <Button onClick={start}>{t('Показать новый QR')}</Button>}
          {kind === 'error' && <Button onClick={start}>{t('Повторить')}</Button>}
          <Button variant="ghost" onClick={cancel}>
            {hasEmail ? t('Войти по email-коду') : t('Отменить')}
          </Button>
        </div>
      )}
    </section>
  );
}
