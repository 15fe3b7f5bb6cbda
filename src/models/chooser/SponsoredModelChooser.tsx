import { Lock } from 'lucide-react';
import type { Bot, ModelSelection } from '../../engine/records/types';
import { useI18n } from '../../i18n/I18nProvider';
import { SharedLimitMeter } from '../../sharing/guest/SharedLimitMeter';
import { sponsorProviderText } from '../../sharing/sharedBots';
import { FormError } from '../../shell/kit/FormError';
import { RadioGroup } from '../../shell/kit/RadioGroup';
import { Step } from './Step';
import { useSponsoredModel } from './useSponsoredModel';
import './SponsoredModelChooser.css';

interface SponsoredModelChooserProps {
  bot: Bot;
  current: ModelSelection | undefined;
  save: (selection: ModelSelection) => Promise<boolean>;
  onSaved?: (selection: ModelSelection, hasLevels: boolean) => void;
}

/** The sponsor has set whose model answers; between those that come with the bot the guest chooses. */
export function SponsoredModelChooser({ bot, current, save, onSaved }: SponsoredModelChooserProps) {
  const { t } = useI18n();
  const sponsored = useSponsoredModel(bot, current, save);
  if (!sponsored) return null;
  const { share, models, shown, saving, error } = sponsored;
  const choose = async (model: string, name: string) => {
    const saved = await sponsored.choose(model, name);
    if (saved) onSaved?.(saved, false);
  };

  return (
    <div
      className="model-chooser model-chooser-825 iux-shared-chooser"
      data-model-chooser=""
      data-iux-shared-chooser=""
    >
      <Step number={1} title={t('iux.provider')}>
        {() => (
          <>
            <p className="iux-shared-chooser__locked" data-iux-provider-locked="">
              <Lock aria-hidden="true" />
              {sponsorProviderText(share)}
            </p>
            <p className="model-step__note">{t('iux.provider_locked')}</p>
          </>
        )}
      </Step>
      <Step number={2} title={t('Модель')}>
        {(labelledBy) =>
          models.length > 1 ? (
            <RadioGroup
              name="model"
              labelledBy={labelledBy}
              isList
              options={models.map(({ id, label }) => ({
                id,
                label: label ?? id,
                marks: { 'data-iux-allowed-model': id },
              }))}
              value={shown?.id}
              saving={saving}
              disabled={share.models?.length === 0}
              onChoose={choose}
            />
          ) : (
            <>
              <p
                className="iux-shared-chooser__locked"
                data-model={shown?.id}
                data-iux-allowed-model={shown?.id ?? ''}
              >
                {shown?.label ?? shown?.id ?? t('seq73.sponsor_model')}
              </p>
              <p className="model-step__note">{t('iux.model_only_one')}</p>
            </>
          )
        }
      </Step>
      <SharedLimitMeter bot={bot} place="menu" />
      {error && <FormError>{error}</FormError>}
    </div>
  );
}
