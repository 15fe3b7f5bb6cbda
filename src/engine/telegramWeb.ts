/**
 * The origins of Telegram's web apps. Only they may embed the client in a frame and exchange
 * messages with it.
 */
export const telegramWebOrigins = [
  'https://web.telegram.org',
  'https://webk.telegram.org',
  'https://webz.telegram.org',
];
