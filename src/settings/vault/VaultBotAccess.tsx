/*
 * Draws a controlled group of checkboxes for choosing bots and keeps no selection of its own. A
 * bot's checkbox passes the current value through toggleVaultBot, while the last checkbox switches
 * between 'all' and null. Both report through onChange, and the parent must hand the result back
 * as value before the boxes change.
 */
import { TriangleAlert } from 'lucide-react';
import type { Bot } from '../../engine/records/types';
import { useI18n } from '../../i18n/I18nProvider';
import { getUniqueBotName } from '../../shell/engineState/threads/duplicateBotNames';
import { toggleVaultBot, type VaultBotsValue } from './vaultRules';

interface VaultBotAccessProps {
  bots: Bot[];
  value: VaultBotsValue;
  onChange: (value: VaultBotsValue) => void;
}

/** Selects the bots that may use a new record. None is selected by default. */
export function VaultBotAccess({ bots, value, onChange }: VaultBotAccessProps) {
  const { t } = useI18n();
  // While 'all' is set, the boxes for single bots are unticked and disabled, because the value
  // then holds no list of ids. Unticking the last box yields null, so ['a'] followed by 'all' and
  // back ends with no choice instead of ['a'].
  const isForAll = value === 'all';
  return (
    <fieldset className="vault-bots-r13">
      <legend>{t('Какие боты могут пользоваться')}</legend>
      <small>{t('Выберите ботов явно: по умолчанию запись не открыта никому.')}</small>
      {bots.map((bot) => (
        <label key={bot.id}>
          <input
            type="checkbox"
            checked={Array.isArray(value) && value.includes(bot.id)}
            disabled={isForAll}
            onChange={({ target }) => onChange(toggleVaultBot(value, bot.id, target.checked))}
          />
          {getUniqueBotName(bot, bots)}
        </label>
      ))}
      {bots.length === 0 && <small>{t('Ботов пока нет, доступно только «Все боты».')}</small>}
      <label>
        <input
          type="checkbox"
          checked={isForAll}
          onChange={({ target }) => onChange(target.checked ? 'all' : null)}
        />
        {t('Все боты')}
      </label>
      {isForAll && (
        <p className="vault-bots-r13__warning">
          <TriangleAlert aria-hidden />
          {t(
            'Пользоваться смогут все нынешние и будущие боты этого пространства. Выбирайте это, только если действительно нужно.',
          )}
        </p>
      )}
      {value === null && (
        <small>{t('Чтобы сохранить, выберите хотя бы одного бота или «Все боты».')}</small>
      )}
    </fieldset>
  );
}
