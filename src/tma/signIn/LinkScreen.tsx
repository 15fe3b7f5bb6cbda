import { useEffect, useState } from 'react';
import { useCopy } from '../../content/useCopy';
import { publicOrigin } from '../../engine/client/addresses';
import { useNow } from '../../shell/kit/useNow';
import type { TmaBridge } from '../bridge';
import { clearLaunch, stripTelegramHash } from '../launch';
import { useTmaText } from '../phrases';
import { useMainButton } from '../useMainButton';
import { LinkCodeBox } from './LinkCodeBox';
import type { Refused } from './signIn';

const bodies: Record<Refused['kind'], string> = {
  link_required:
    'Этот Telegram ещё не связан с аккаунтом Tolva. Привяжите его один раз — дальше вход будет без пароля.',
  unavailable:
    'Вход через Telegram скоро включится. Пока откройте Tolva в браузере или продолжайте в чате @tolvaagent.',
  offline: 'Нет связи. Проверьте интернет и попробуйте ещё раз.',
  rejected: 'Telegram не подтвердил вход. Закройте и откройте приложение ещё раз.',
};

interface LinkScreenProps {
  result: Refused;
  bridge: TmaBridge;
  isForced: boolean;
  onRetry: () => void;
}

/** What somebody sees whom Telegram does not let in, and the ways on from there. */
export function LinkScreen({ result, bridge, isForced, onRetry }: LinkScreenProps) {
  const say = useTmaText();
  const link = result.kind === 'link_required' ? result : null;
  const now = useNow(link?.expiresAt === undefined ? null : 15_000);
  const isExpired = link?.expiresAt !== undefined && link.expiresAt <= now;
  const canLink = link !== null && !isExpired;
  const linkLabel = say(link?.linkUrl ? 'Привязать в Tolva' : 'Привязать в @tolvaagent');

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
      <h1>{say('Привязать аккаунт')}</h1>
      <p>{say(bodies[result.kind])}</p>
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
          {say('Открыть Tolva в браузере')}
        </button>
      )}
      {(result.kind === 'unavailable' || result.kind === 'offline') && (
        <button type="button" className="tma73-button" data-tma73-retry="" onClick={onRetry}>
          {say('Попробовать ещё раз')}
        </button>
      )}
      <button
        type="button"
        className="tma73-button is-quiet"
        data-tma73-close=""
        onClick={() => bridge.closeToChat()}
      >
        {say('← В чат Telegram')}
      </button>
    </div>
  );
}

function CopyButton({ code, bridge }: { code: string; bridge: TmaBridge }) {
  const say = useTmaText();
  const { isCopied, copy } = useCopy();
  return (
    <button
      type="button"
      className="tma73-button"
      data-tma73-copy-code=""
      data-copied={isCopied ? '1' : undefined}
      onClick={async () => bridge.haptic((await copy(code)) ? 'success' : 'warning')}
    >
      {say(isCopied ? 'Скопировано' : 'Скопировать код')}
    </button>
  );
}

/** Only a fresh launch signs in again, and only Telegram can make one. */
function ReopenButton({ bridge, isForced }: { bridge: TmaBridge; isForced: boolean }) {
  const say = useTmaText();
  const [isClosing, setIsClosing] = useState(false);
  useEffect(() => {
    if (!isClosing) return;
    const timer = window.setTimeout(() => bridge.closeToChat(), 1200);
    return () => window.clearTimeout(timer);
  }, [isClosing, bridge]);
  const reopen = () => {
    bridge.haptic('light');
    clearLaunch();
    if (!isForced && bridge.isHosted) return setIsClosing(true);
    const { href } = window.location;
    const next = stripTelegramHash(href);
    if (next === href) window.location.reload();
    else window.location.replace(next);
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
        {say(isClosing ? 'Закрываем Mini App…' : 'Готово — переоткрыть Mini App')}
      </button>
      <small
        id="tma73-reopen-hint"
        data-tma73-reopen-hint=""
        data-active={isClosing ? '1' : undefined}
        role={isClosing ? 'status' : undefined}
      >
        {say('Нажмите «Открыть Tolva» в Telegram ещё раз для входа')}
      </small>
    </>
  );
}
