import { useState } from 'react';
import { jsonInit } from '../../engine/callApi';
import { fetchEngineJson } from '../../engine/client/engineFetch';
import { asRecord } from '../../engine/records/coerce';
import { classifyLink, type LinkOutcome } from './classifyLink';
import { clearLinkCode } from './linkCode';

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
