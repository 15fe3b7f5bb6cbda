import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { NO_WAY_HERE } from './offeredLink';

interface PairingWayProps {
  /** Where a new device would go; null where no other device finds this Tolva. */
  link: string | null;
  /** Leads to the switches of the ways, at the engine's own computer. */
  onOpenWays?: (() => void) | undefined;
}

/** Which address the phone opens, or where a way to this computer is switched on. */
export function PairingWay({ link, onOpenWays }: PairingWayProps) {
  const { t } = useI18n();
  if (link) return <p>{t('Адрес для телефона: {value0}', { value0: new URL(link).origin })}</p>;
  return (
    <div className="devices__no-way" role="status">
      <p>{onOpenWays ? t('Другие устройства пока не находят этот компьютер.') : t(NO_WAY_HERE)}</p>
      {onOpenWays && (
        <Button size="sm" onClick={onOpenWays}>
          {t('Включить доступ')}
        </Button>
      )}
    </div>
  );
}
