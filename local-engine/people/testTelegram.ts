/*
 * Builds signed launch data for tests with the same `signLaunch` that the engine checks against.
 */
import { signLaunch } from './telegramLaunch';

export const testBotToken = '123456:development-token';

/** Creates the launch data that a Mini App gets from Telegram. */
export function createLaunchData(
  { id = 42, username = 'anna', firstName = 'Anna' } = {},
  { at = Date.now(), botToken = testBotToken, startParam = '' } = {},
): string {
  const fields = new URLSearchParams({
    user: JSON.stringify({ id, first_name: firstName, username }),
    auth_date: String(Math.floor(at / 1000)),
  });
  if (startParam) fields.set('start_param', startParam);
  // Comes last, since a field set after signing would make the signature wrong.
  fields.set('hash', signLaunch(fields, botToken));
  return fields.toString();
}
