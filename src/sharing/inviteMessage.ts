/*
 * Builds the invite texts and the Telegram link with which a user passes on a bot or room, and
 * finds out whether a native share sheet is available. Both invite texts end in the same helper,
 * which adds the code if there is one.
 */
import { phoneApp, type ShareRequest } from '../engine/phoneApp';
import { translate } from '../i18n/translate';

const appendCode = (text: string, code: string): string =>
  code ? `${text} · ${translate('Код: {value0} · r19j', { value0: code })}` : text;

export const roomShareText = (title: string, code = ''): string =>
  appendCode(translate('Приглашаю в комнату «{value0}» в Tolva', { value0: title }), code);

export function inviteShareText(botName = '', code = ''): string {
  const name = botName.trim();
  const text = name
    ? translate('Приглашаю тебя к боту {value0} в Tolva · r19j', { value0: name })
    : translate('Приглашаю тебя к моему боту в Tolva · r19j');
  return appendCode(text, code);
}

export const telegramShareUrl = (url: string, text: string): string =>
  `https://t.me/share/url?url=${encodeURIComponent(url)}&text=${encodeURIComponent(text)}`;

type NativeShare = (request: ShareRequest) => Promise<unknown>;

/**
 * Returns the phone app's function that opens the share sheet, or null outside the app. A web
 * view cannot open the share sheet itself.
 */
export function nativeShare(page: Window = window): NativeShare | null {
  try {
    const app = phoneApp(page);
    const isApp = app?.surface === 'android' || app?.surface === 'ios';
    // `bind` keeps the app object as `this` when the caller invokes the returned function on its
    // own.
    return isApp && typeof app?.share === 'function' ? app.share.bind(app) : null;
  } catch {
    return null;
  }
}

/**
 * Outside the phone app, a browser that implements the Web Share API also counts.
 */
export const canNativeShare = (): boolean =>
  nativeShare() !== null || typeof navigator.share === 'function';
