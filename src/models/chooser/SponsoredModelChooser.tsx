/*
 * Shows a locked provider and the models that a sponsor shares with a guest. `useSponsoredModel`
 * supplies the share, the permitted models, the one to show as selected and the state of saving;
 * this component lays them out in two steps. The provider is a disabled radio button that is
 * permanently checked, so it reads as a decision already made. A choice goes through the hook,
 * which uses the `save` function of the parent, and is reported once it has been accepted.
 */
import { Lock } from 'lucide-react';
import type { Bot, ModelSelection } from '../../engine/records/types';
import { useI18n } from '../../i18n/I18nProvider';
import { SharedLimitMeter } from '../../sharing/guest/SharedLimitMeter';
import { sponsorProviderText } from '../../sharing/sharedBots';
import { FormError } from '../../shell/kit/FormError';
import { RadioGroup } from '../../shell/kit/RadioGroup';
import { ChooserStep } from './ChooserStep';
import { useSponsoredModel } from './useSponsoredModel';
import './SponsoredModelChooser.css';

/**
 * `save` resolves to whether the selection was accepted. `onSaved` has the same form as in the
 * chooser for own accounts, so one parent callback serves both.
 */
interface SponsoredModelChooserProps {
  bot: Bot;
  current: ModelSelection | undefined;
  save: (selection: ModelSelection) => Promise<boolean>;
  onSaved?: (selection: ModelSelection, hasLevels: boolean) => void;
}

/**
 * Selects a model of a lent bot. The sponsor has chosen the provider, and the guest may choose
 * between the shared models.
 */
export function SponsoredModelChooser({ bot, current, save, onSaved }: SponsoredModelChooserProps) {
  const { t } = useI18n();
  const sponsored = useSponsoredModel(bot, current, save);
  // Without data about the share there is nothing to choose from, and the component renders
  // nothing.
  if (!sponsored) return null;
  const { share, models, shown, saving, error } = sponsored;
  // If no models are listed, a single entry stands for the model set by the sponsor. The group is
  // disabled in that case, so this entry is only displayed and cannot be chosen.
  const options = models.length > 0 ? models : [{ id: '', label: t('seq73.sponsor_model') }];
  const choose = async (model: string, name: string) => {
    // The hook returns the saved selection itself, or a falsy value if it was not saved, so the
    // parent receives exactly what was stored.
    const saved = await sponsored.choose(model, name);
    // The second argument is false because this chooser has no step for effort levels or variants.
    if (saved) onSaved?.(saved, false);
  };

  return (
    <div
      className="model-chooser model-chooser-825 iux-shared-chooser"
      data-model-chooser=""
      data-iux-shared-chooser=""
    >
      <ChooserStep number={1} title={t('iux.provider')}>
        {(labelledBy) => (
          <>
            <div role="radiogroup" aria-labelledby={labelledBy}>
              {/* biome-ignore lint/a11y/useSemanticElements: the button looks like the options of the next step */}
              <button
                type="button"
                role="radio"
                aria-checked={true}
                disabled
                className="choice is-selected iux-shared-chooser__locked"
                data-iux-provider-locked=""
              >
                <Lock aria-hidden="true" />
                {sponsorProviderText(share)}
              </button>
            </div>
            <p className="model-step__note">{t('iux.provider_locked')}</p>
          </>
        )}
      </ChooserStep>
      <ChooserStep number={2} title={t('Модель')}>
        {(labelledBy) => (
          <>
            <RadioGroup
              name="model"
              labelledBy={labelledBy}
              isList
              options={options.map(({ id, label }) => ({
                id,
                label: label ?? id,
                title: label ?? id,
                dataAttributes: { 'data-iux-allowed-model': id },
              }))}
              value={shown?.id ?? ''}
              saving={saving}
              disabled={share.models?.length === 0 || models.length === 0}
              onChoose={choose}
            />
            {models.length < 2 && <p className="model-step__note">{t('iux.model_only_one')}</p>}
          </>
        )}
      </ChooserStep>
      <SharedLimitMeter bot={bot} place="menu" />
      {error && <FormError>{error}</FormError>}
    </div>
  );
}
