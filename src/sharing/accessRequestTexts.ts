import { findText } from '../i18n/textTables';

export type AccessRequestKind = 'topup' | 'extend' | 'tokens' | 'protection';

/** The messages that the request buttons of a shared bot send to its author. */
export const accessRequestTexts: Record<AccessRequestKind, string> = {
  topup: 'Пополните, пожалуйста, бюджет бота',
  extend: 'Продлите, пожалуйста, мой доступ к боту',
  tokens: 'seq85.ask_tokens_msg',
  protection: 'seq85.quota_ask_msg',
};

/**
 * Returns the key of the message if the guest has sent it with a button, in any language. Returns
 * undefined for a message that the guest has typed.
 */
export const findAccessRequestText = (message: string): string | undefined =>
  Object.values(accessRequestTexts).find(
    (key) => findText(key, 'en') === message || findText(key, 'ru') === message,
  );

/** Whether the guest asks for a higher limit, not for more time. */
export const isLimitRequest = (textKey: string): boolean =>
  textKey === accessRequestTexts.topup || textKey === accessRequestTexts.tokens;
