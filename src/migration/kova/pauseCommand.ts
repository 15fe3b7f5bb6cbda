import { translate } from '../../i18n/translate';

/**
 * Returns the command that makes Kova pause the schedules of these bots. It contains only ids,
 * because a bot name could contain instructions for the assistant.
 */
export function pauseCommandText(ids: readonly string[]): string {
  const tokens = ids
    .map((id) => id.trim())
    .filter((id) => /^[A-Za-z0-9][\w.:-]{0,79}$/.test(id))
    .map((id) => `bot_id=${id}`);
  if (tokens.length === 0) return '';
  const text = tokens.length === 1 ? 'mig86.cmd_id_one' : 'mig86.cmd_id_many';
  return translate(text, { value0: tokens.join('; ') });
}
