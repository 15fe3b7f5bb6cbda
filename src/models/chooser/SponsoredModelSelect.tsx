/*
 * Shows a drop-down of the models that come with a lent bot, and nothing at all when the bot has
 * no share details. The hook supplies the list, the shown model and the saving state. A pick goes
 * to its choose function, which saves it through the save prop, and a failure comes back as the
 * error under the box.
 */
import type { Bot, ModelSelection } from '../../engine/records/types';
import { useI18n } from '../../i18n/I18nProvider';
import { FormError } from '../../shell/kit/FormError';
import { SelectBox } from './SelectBox';
import { useSponsoredModel } from './useSponsoredModel';

interface SponsoredModelSelectProps {
  bot: Bot;
  current: ModelSelection | undefined;
  save: (selection: ModelSelection) => Promise<boolean>;
}

/** The models that come with a lent bot, in one line. */
export function SponsoredModelSelect({ bot, current, save }: SponsoredModelSelectProps) {
  const { t } = useI18n();
  const sponsored = useSponsoredModel(bot, current, save);
  // Every hook has run by this point, so returning early keeps their order the same between
  // renders.
  if (!sponsored) return null;
  const { share, models, shown, saving, error, choose } = sponsored;
  return (
    <>
      <SelectBox
        aria-label={t('Модель для {value0}', { value0: bot.name })}
        value={shown?.id ?? ''}
        disabled={saving !== null || models.length < 2 || share.models?.length === 0}
        onChange={({ target }) => choose(target.value, target.value)}
      >
        {!shown && <option value="">{t('seq73.sponsor_model')}</option>}
        {models.map(({ id, label }) => (
          <option key={id} value={id}>
            {label ?? id}
          </option>
        ))}
      </SelectBox>
      {error && <FormError>{error}</FormError>}
    </>
  );
}
