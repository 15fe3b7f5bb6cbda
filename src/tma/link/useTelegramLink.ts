import { useCallback, useState } from 'react';
import { jsonInit } from '../../engine/callApi';
import { fetchEngineJson } from '../../engine/client/engineFetch';
import { asRecord, asSentText, type RawRecord } from '../../engine/records/coerce';
import { readOutcome } from '../signIn/signIn';
import { clearLinkCode } from './linkCode';

type LinkOutcome = 'done' | 'signin' | 'unconfirmed' | 'expired' | 'error';

/**
 * Converts a response to an outcome. The outcome in the body has priority over a successful
 * status code.
 */
export function classifyLink(status: number, body: RawRecord): LinkOutcome {
  const outcome = readOutcome(body);
  if (status === 401 || ['unauthenticated', 'signin_required'].includes(outcome)) return 'signin';
  if (body.code === 'device_not_confirmed') return 'unconfirmed';
  const isGone = ['expired', 'invalid', 'not_found'].includes(outcome);
  if (isGone || status === 404 || status === 410) return 'expired';
  return status >= 200 && status < 300 && !body.error ? 'done' : 'error';
}

/** Who opened the Mini App that shows the code. The username is empty if the person has none. */
export interface TelegramAccount {
  username: string;
  firstName: string;
}

/** Returns `unnamed` if the engine cannot tell whose code it is. */
export function readPreview(
  status: number,
  body: RawRecord,
): TelegramAccount | 'unnamed' | LinkOutcome {
  const hasNoSuchCall = [404, 405, 501].includes(status) && body.code !== 'link_not_found';
  if (hasNoSuchCall) return 'unnamed';
  const outcome = classifyLink(status, body);
  if (outcome !== 'done') return outcome;
  const { username, firstName } = body;
  // A name may be empty, and must then not count as missing.
  if (typeof username !== 'string' && typeof firstName !== 'string') return 'unnamed';
  return { username: asSentText(username), firstName: asSentText(firstName) };
}

type LinkState = LinkOutcome | 'idle' | 'busy';

const confirmationText =
  'Привязать этот Telegram к вашему аккаунту Tolva? Дальше Mini App будет открываться без пароля.';

export const linkTexts: Record<LinkState, string> = {
  idle: confirmationText,
  busy: confirmationText,
  done: 'Готово — Telegram привязан. Вернитесь в Telegram и нажмите «Открыть Tolva» ещё раз.',
  signin: 'Сначала войдите в аккаунт Tolva в этом окне, потом нажмите «Привязать» ещё раз.',
  unconfirmed:
    'Это устройство новое. Подтвердите его на том, которым вы уже пользовались, или войдите здесь с Passkey.',
  expired: 'Код устарел. Откройте Mini App ещё раз — он покажет новый код.',
  error: 'Не получилось привязать. Попробуйте ещё раз через минуту.',
};

async function postCode(action: 'preview' | 'complete', linkCode: string) {
  const { status, body } = await fetchEngineJson(
    `/api/auth/telegram-miniapp/link/${action}`,
    jsonInit('POST', { linkCode, protocolVersion: 'tma_bridge_v1' }),
  );
  return [status, asRecord(body)] as const;
}

/**
 * Links the Telegram account that a code belongs to. A stranger may have sent the code, so the user
 * first sees whose it is: `confirm` links only an account that is shown, and shows it otherwise.
 */
export function useTelegramLink(linkCode: string) {
  const [state, setState] = useState<LinkState>('idle');
  const [found, setFound] = useState<{ linkCode: string; account: TelegramAccount }>();
  const account = found?.linkCode === linkCode ? found.account : undefined;
  const identify = useCallback(async (): Promise<LinkOutcome | 'idle' | 'unnamed'> => {
    const preview = readPreview(...(await postCode('preview', linkCode)));
    if (typeof preview === 'string') return preview;
    setFound({ linkCode, account: preview });
    return 'idle';
  }, [linkCode]);
  const confirm = async () => {
    setState('busy');
    const shown = account ? 'unnamed' : await identify();
    const outcome =
      shown === 'unnamed' ? classifyLink(...(await postCode('complete', linkCode))) : shown;
    if (outcome === 'done' || outcome === 'expired') clearLinkCode();
    setState(outcome);
  };
  return { state, account, identify, confirm };
}
