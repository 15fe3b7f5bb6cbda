import { phoneApp, type ShareRequest } from '../engine/phoneApp';
import { translate } from '../i18n/translate';

/** How an invite reaches other people. */

const withCode = (text: string, code: string): string =>
  code ? `${text} · ${translate('Код: {value0} · r19j', { value0: code })}` : text;

export const roomShareText = (title: string, code = ''): string =>
  withCode(translate('Приглашаю в комнату «{value0}» в Tolva', { value0: title }), code);

export function inviteShareText(botName = '', code = ''): string {
  const name = botName.trim();
  const text = name
    ? translate('Приглашаю тебя к боту {value0} в Tolva · r19j', { value0: name })
    : translate('Приглашаю тебя к моему боту в Tolva · r19j');
  return withCode(text, code);
}

export const telegramShareUrl = (url: string, text: string): string =>
  `https://t.me/share/url?url=${encodeURIComponent(url)}&text=${encodeURIComponent(text)}`;

type NativeShare = (request: ShareRequest) => Promise<unknown>;

/** The share sheet of the phone app, which its page cannot open itself. */
export function nativeShare(page: Window = window): NativeShare | null {
  try {
    const shell = phoneApp(page);
    const isApp = shell?.surface === 'android' || shell?.surface === 'ios';
    return isApp && typeof shell?.share === 'function' ? shell.share.bind(shell) : null;
  } catch {
    return null;
  }
}

export const canNativeShare = (): boolean =>
  nativeShare() !== null || typeof navigator.share === 'function';
