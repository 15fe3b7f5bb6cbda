import { signLaunch } from './telegramLaunch';

export const testBot = '123456:development-token';

/** What Telegram hands to a Mini App that this person opens. */
export function launchData(
  { id = 42, username = 'anna' } = {},
  { at = Date.now(), botToken = testBot, startParam = '' } = {},
): string {
  const fields = new URLSearchParams({
    user: JSON.stringify({ id, first_name: 'Anna', username }),
    auth_date: String(Math.floor(at / 1000)),
  });
  if (startParam) fields.set('start_param', startParam);
  fields.set('hash', signLaunch(fields, botToken));
  return fields.toString();
}
