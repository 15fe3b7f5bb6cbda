import { translate } from '../../i18n/translate';

/** What the user pastes into Kova's chat, so that these bots pause their schedules there. It names
 * them by their ids alone: a name could say anything. */
export function pauseCommandText(ids: readonly string[]): string {
  const tokens = ids
    .map((id) => id.trim())
    .filter((id) => /^[A-Za-z0-9][\w.:-]{0,79}$/.test(id))
    .map((id) => `bot_id=${id}`);
  if (tokens.length === 0) return '';
  const text = tokens.length === 1 ? 'mig86.cmd_id_one' : 'mig86.cmd_id_many';
  return translate(text, { value0: tokens.join('; ') });
}
