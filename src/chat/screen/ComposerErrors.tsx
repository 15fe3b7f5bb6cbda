/*
 * Sorts the failures around sending into separate notices. `ComposerErrors` reads the send error
 * from the engine, the queue error from the composer and the quota from readiness, so several
 * notices can stand together. The raw error line decides which notice a send error gets: the
 * sign-in box with its way out, or one plain line of text.
 */
import { Suspense } from 'react';
import { isAuthErrorLine, isQuotaErrorLine } from '../../i18n/botText';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { Spinner } from '../../shell/kit/Spinner';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { useChat } from '../ChatParts';
import { ProviderQuotaBanner } from '../message/lazyMessageParts';
import { SponsorErrorNote } from '../readiness/SponsorErrorNote';
import { openModelSheet } from './openModelDialog';

/**
 * Shown if the model's account is not signed in. Offers to switch to another model or to connect
 * one.
 */
function SignInError() {
  const { t } = useI18n();
  const { readiness } = useChat();
  const { callbacks } = useWorkspace();
  // A sponsored model ends here with its own note. The buttons for switching and connecting are
  // not offered, even if there is a `switchTarget`.
  const isSponsored = useStore(readiness, (state) => state.isSponsored);
  const target = useStore(readiness, (state) => state.switchTarget);
  const isSwitching = useStore(readiness, (state) => state.isSwitching);
  if (isSponsored) {
    return (
      <div className="model-connect-error" role="alert">
        <SponsorErrorNote />
      </div>
    );
  }
  // Switching comes before connecting: the connect button appears only without a target, and only
  // if the workspace supplies `onConnectAI`. `isSwitching` disables the switch button, so a second
  // click cannot start another switch. `switchModel` is passed detached from `readiness` and
  // therefore must not rely on `this`.
  return (
    <div className="model-connect-error" role="alert">
      <strong>{t('Модель не подключена')}</strong>
      <p>{t('Войдите у провайдера или выберите другую готовую модель. Черновик сохранён.')}</p>
      {target ? (
        <Button size="sm" disabled={isSwitching} onClick={readiness.switchModel}>
          {isSwitching && <Spinner />}
          {t('Переключить на {value0}', { value0: target.name })}
        </Button>
      ) : (
        callbacks.onConnectAI && (
          <Button size="sm" onClick={callbacks.onConnectAI}>
            {t('Подключить ИИ →')}
          </Button>
        )
      )}
    </div>
  );
}

/** Shows why the last message was not sent. The draft is kept. */
export function ComposerErrors() {
  const { t } = useI18n();
  const chat = useChat();
  const { engine, composer, readiness } = chat;
  const sendError = useStore(engine, (state) => state.sendError);
  // `sendError` is the text for the user, `raw` the line that the checks below classify. Both are
  // needed, because the shown text does not tell the kind of error.
  const raw = useStore(engine, (state) => state.sendErrorRaw);
  const queueError = useStore(composer, (state) => state.queueError);
  const quota = useStore(readiness, (state) => state.quota);
  const isSignIn = sendError !== null && isAuthErrorLine(raw);
  // These errors concern a bot that another user has lent. `RentedDock` explains them.
  const isSharingError = /^ERR_(CAP|GRANT|LEASE|SPONSOR)_/.test(raw ?? '');
  // The plain line is what remains after the kinds that are explained elsewhere. For example, a
  // `raw` that starts with `ERR_LEASE_` matches the pattern, so `isOther` is false and no plain
  // line appears. A null `raw` never matches the pattern.
  const isOther = sendError !== null && !isSignIn && !isQuotaErrorLine(raw) && !isSharingError;
  return (
    <>
      <Suspense fallback={null}>
        {quota && (
          <ProviderQuotaBanner
            text={quota.text}
            place="banner"
            onPickModel={() => openModelSheet(chat, 'model')}
            onDismiss={readiness.dismissQuota}
          />
        )}
      </Suspense>
      {isSignIn && <SignInError />}
      {isOther && (
        <p className="composer-error" role="alert">
          {sendError} {t('Черновик сохранён.')}
        </p>
      )}
      {queueError && (
        <p className="composer-error" role="alert">
          {queueError}
        </p>
      )}
    </>
  );
}
