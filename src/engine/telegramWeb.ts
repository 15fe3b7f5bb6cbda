/** The pages in which Telegram runs in a browser. Only they may frame the client and speak with it. */
export const telegramWebOrigins = [
  'https://web.telegram.org',
  'https://webk.telegram.org',
  'https://webz.telegram.org',
];
