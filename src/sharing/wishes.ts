import { findText } from '../i18n/tables';

export type Wish = 'topup' | 'extend' | 'tokens' | 'protection';

/** What a guest asks of the author with a press of a button. */
export const wishTexts: Record<Wish, string> = {
  topup: 'Пополните, пожалуйста, бюджет бота',
  extend: 'Продлите, пожалуйста, мой доступ к боту',
  tokens: 'seq85.ask_tokens_msg',
  protection: 'seq85.quota_ask_msg',
};

/** The key of a message that no guest has typed, in whatever language it was sent. */
export const findWishText = (message: string): string | undefined =>
  Object.values(wishTexts).find(
    (key) => findText(key, 'en') === message || findText(key, 'ru') === message,
  );

/** Whether a guest has used up what there was, and not the time. */
export const isAboutLimit = (wishText: string): boolean =>
  wishText === wishTexts.topup || wishText === wishTexts.tokens;
