import { useState } from 'react';
import { jsonInit } from '../../engine/callApi';
import { fetchEngineJson } from '../../engine/client/engineFetch';
import { asRecord, type RawRecord } from '../../engine/records/coerce';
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

export function useTelegramLink() {
  const [state, setState] = useState<LinkState>('idle');
  const link = async (linkCode: string) => {
    setState('busy');
    const { status, body } = await fetchEngineJson(
      '/api/auth/telegram-miniapp/link/complete',
      jsonInit('POST', { linkCode, protocolVersion: 'tma_bridge_v1' }),
    );
    const outcome = classifyLink(status, asRecord(body));
    if (outcome === 'done' || outcome === 'expired') clearLinkCode();
    setState(outcome);
  };
  return { state, link };
}
