import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { UNREACHABLE_TEXT } from './pairingCodeLink';

interface PairingAddressProps {
  /** The pairing link, or null if other devices cannot connect to this Tolva. */
  link: string | null;
  /** Opens the settings for remote access. Only set on the engine's own computer. */
  onOpenSettings?: (() => void) | undefined;
}

/** The address that the phone opens, or a hint that remote access is off. */
export function PairingAddress({ link, onOpenSettings }: PairingAddressProps) {
  const { t } = useI18n();
  if (link) return <p>{t('Адрес для телефона: {value0}', { value0: new URL(link).origin })}</p>;
  return (
    <div className="devices__no-way" role="status">
      <p>
        {onOpenSettings
          ? t('Другие устройства пока не находят этот компьютер.')
          : t(UNREACHABLE_TEXT)}
      </p>
      {onOpenSettings && (
        <Button size="sm" onClick={onOpenSettings}>
          {t('Включить доступ')}
        </Button>
      )}
    </div>
  );
}
