import { useEffect, useState } from 'react';
import { useCopy } from '../../content/useCopy';
import { publicOrigin } from '../../engine/client/addresses';
import { formatClock } from '../../i18n/formatTime';
import { useNow } from '../../shell/kit/useNow';
import { clearLaunch, stripTelegramHash } from '../launch';
import type { TmaBridge } from '../TmaBridge';
import { useMainButton } from '../useMainButton';
import { useTmaText } from '../useTmaText';
import type { SignInFailure } from './signIn';

interface LinkCodeBoxProps {
  code: string;
  expiresAt: number | undefined;
  isExpired: boolean;
}

const expiredText = 'Код истёк — нажмите «Готово — переоткрыть Mini App», чтобы получить новый.';

function LinkCodeBox({ code, expiresAt, isExpired }: LinkCodeBoxProps) {
  const getText = useTmaText();
  return (
    <div
      className="tma73-code"
      data-tma73-link-code-box=""
      data-expired={isExpired ? '1' : undefined}
    >
      <span>{getText('Код привязки')}</span>
      <strong data-tma73-link-code="" aria-live="polite">
        {code}
      </strong>
      {expiresAt !== undefined && (
        <span data-tma73-link-exp="">
          {isExpired
            ? getText(expiredText)
            : `${getText('Код действует до')} ${formatClock(expiresAt)}`}
        </span>
      )}
      <small>
        {getText(
          'Откройте ссылку в браузере, где вы вошли в Tolva, и подтвердите привязку. Или введите код вручную.',
        )}
      </small>
    </div>
  );
}

const messages: Record<SignInFailure['kind'], string> = {
  link_required:
    'Этот Telegram ещё не связан с аккаунтом Tolva. Привяжите его один раз — дальше вход будет без пароля.',
  unavailable:
    'Вход через Telegram скоро включится. Пока откройте Tolva в браузере или продолжайте в чате @tolvaagent.',
  offline: 'Нет связи. Проверьте интернет и попробуйте ещё раз.',
  rejected: 'Telegram не подтвердил вход. Закройте и откройте приложение ещё раз.',
};

interface LinkScreenProps {
  result: SignInFailure;
  bridge: TmaBridge;
  isForced: boolean;
  onRetry: () => void;
}

/** Displayed if the sign-in with Telegram has failed, with the actions that help. */
export function LinkScreen({ result, bridge, isForced, onRetry }: LinkScreenProps) {
  const getText = useTmaText();
  const link = result.kind === 'link_required' ? result : null;
  const now = useNow(link?.expiresAt === undefined ? null : 15_000);
  const isExpired = link?.expiresAt !== undefined && link.expiresAt <= now;
  const canLink = link !== null && !isExpired;
  const linkLabel = getText(link?.linkUrl ? 'Привязать в Tolva' : 'Привязать в @tolvaagent');

  const openLink = () => {
    bridge.haptic('medium');
    if (link?.linkUrl) bridge.openLink(link.linkUrl);
    else bridge.openTelegramLink(`/tolvaagent?start=${link?.linkStart ?? 'link'}`);
  };
  useMainButton(bridge, canLink ? linkLabel : null, openLink);

  return (
    <div className="tma73-gate" data-tma73-gate={result.kind}>
      <span className="tma73-mark" aria-hidden>
        T
      </span>
      <h1>{getText('Привязать аккаунт')}</h1>
      <p>{getText(messages[result.kind])}</p>
      {link?.linkCode && (
        <LinkCodeBox code={link.linkCode} expiresAt={link.expiresAt} isExpired={isExpired} />
      )}
      {canLink && (
        <button
          type="button"
          className="tma73-button is-primary"
          data-tma73-link=""
          onClick={openLink}
        >
          {linkLabel}
        </button>
      )}
      {canLink && link.linkCode && <CopyButton code={link.linkCode} bridge={bridge} />}
      {(link || result.kind === 'rejected') && <ReopenButton bridge={bridge} isForced={isForced} />}
      {result.kind === 'unavailable' && (
        <button
          type="button"
          className="tma73-button is-primary"
          data-tma73-open-browser=""
          onClick={() => bridge.openLink(`${publicOrigin()}/`)}
        >
          {getText('Открыть Tolva в браузере')}
        </button>
      )}
      {(result.kind === 'unavailable' || result.kind === 'offline') && (
        <button type="button" className="tma73-button" data-tma73-retry="" onClick={onRetry}>
          {getText('Попробовать ещё раз')}
        </button>
      )}
      <button
        type="button"
        className="tma73-button is-quiet"
        data-tma73-close=""
        onClick={() => bridge.closeToChat()}
      >
        {getText('← В чат Telegram')}
      </button>
    </div>
  );
}

function CopyButton({ code, bridge }: { code: string; bridge: TmaBridge }) {
  const getText = useTmaText();
  const { isCopied, copy } = useCopy();
  return (
    <button
      type="button"
      className="tma73-button"
      data-tma73-copy-code=""
      data-copied={isCopied ? '1' : undefined}
      onClick={async () => bridge.haptic((await copy(code)) ? 'success' : 'warning')}
    >
      {getText(isCopied ? 'Скопировано' : 'Скопировать код')}
    </button>
  );
}

/** Signing in again needs new launch data, which only Telegram can create. */
function ReopenButton({ bridge, isForced }: { bridge: TmaBridge; isForced: boolean }) {
  const getText = useTmaText();
  const [isClosing, setIsClosing] = useState(false);
  useEffect(() => {
    if (!isClosing) return;
    const timer = window.setTimeout(() => bridge.closeToChat(), 1200);
    return () => window.clearTimeout(timer);
  }, [isClosing, bridge]);
  const reopen = () => {
    bridge.haptic('light');
    clearLaunch();
    if (!isForced && bridge.isInTelegram) return setIsClosing(true);
    const { href } = window.location;
    const cleanHref = stripTelegramHash(href);
    if (cleanHref === href) window.location.reload();
    else window.location.replace(cleanHref);
  };
  return (
    <>
      <button
        type="button"
        className="tma73-button"
        data-tma73-reopen=""
        data-tma73-relogin=""
        aria-describedby="tma73-reopen-hint"
        disabled={isClosing}
        onClick={reopen}
      >
        {getText(isClosing ? 'Закрываем Mini App…' : 'Готово — переоткрыть Mini App')}
      </button>
      <small
        id="tma73-reopen-hint"
        data-tma73-reopen-hint=""
        data-active={isClosing ? '1' : undefined}
        role={isClosing ? 'status' : undefined}
      >
        {getText('Нажмите «Открыть Tolva» в Telegram ещё раз для входа')}
      </small>
    </>
  );
}
