import { useI18n } from '../../../i18n/I18nProvider';
import { connectorUrlForRegion } from '../../setup/registration';
import type { CardPartProps } from './CardPartProps';

/** The URL of the service, with a choice of regions if it has several. */
export function RegionRow({ spec, card, storefront }: CardPartProps) {
  const { t } = useI18n();
  const endpoint = connectorUrlForRegion(spec, card.region);
  if (!spec.regions?.length) {
    if (!endpoint) return null;
    return (
      <p className="wave1-fact">
        {t('Адрес сервиса:')} <code>{endpoint}</code>
      </p>
    );
  }
  return (
    // biome-ignore lint/a11y/useSemanticElements: a `fieldset` is for form fields, and this group has only buttons
    <div className="wave1-region-row" role="group" aria-label={`${t('Регион')} ${spec.name}`}>
      <span>{t('Регион:')}</span>
      {spec.regions.map(({ id, label }) => {
        const isChosen = id === card.region;
        return (
          <button
            key={id}
            type="button"
            className={isChosen ? 'wave1-region is-active' : 'wave1-region'}
            aria-pressed={isChosen}
            onClick={() => storefront.edit(spec, { region: id })}
          >
            {label}
          </button>
        );
      })}
      {endpoint && <code>{endpoint}</code>}
    </div>
  );
}
