import { Cloud, Laptop } from 'lucide-react';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { useStore } from '../../shell/kit/useStore';
import { notifyWishes, type Platform, wishNotice } from './notifyWishes';

interface PaySourceChipsProps {
  /** The name of the server or key that answers the guest, where it is no subscription. */
  own: string | null;
  hasSubscription: boolean;
  hasPool: boolean;
}

/** Which subscriptions can pay for a guest, and which will. */
export function PaySourceChips({ own, hasSubscription, hasPool }: PaySourceChipsProps) {
  const { t } = useI18n();
  return (
    <div className="pay-source" data-seq94-src="">
      <span>{t('seq94.src_label')}</span>
      <ul>
        <li aria-current="true" data-seq94-src-opt="cloud">
          {own === null && <Cloud aria-hidden="true" />}
          {own ?? t('seq94.src_cloud')}
        </li>
        <NotifyPlatformChip platform="mac" />
        <NotifyPlatformChip platform="windows" />
      </ul>
      <small data-seq94-soon-hint="">
        {own === null
          ? t('seq94.soon_hint')
          : t(
              'Скоро платить можно будет и с подписки на вашем компьютере. Пока гостям отвечает: {value0}.',
              {
                value0: own,
              },
            )}
      </small>
      {!hasSubscription && hasPool && <small data-seq94-no-cloud="">{t('seq94.no_cloud')}</small>}
    </div>
  );
}

const names = { mac: 'seq94.src_mac', windows: 'seq94.src_win' };
const promises = { mac: 'seq94.notify_mac_done', windows: 'seq94.notify_win_done' };

function NotifyPlatformChip({ platform }: { platform: Platform }) {
  const { t } = useI18n();
  const isWished = useStore(notifyWishes, (wishes) => wishes[platform]);
  return (
    <li data-seq94-src-opt={`local_computer_${platform}`} data-seq94-platform={platform}>
      <Laptop aria-hidden="true" />
      {t(names[platform])}
      {isWished ? (
        <span role="status" data-seq94-notify-done={platform}>
          {t(promises[platform])}
        </span>
      ) : (
        <Button
          size="sm"
          variant="ghost"
          data-seq94-notify={platform}
          onClick={() => wishNotice(platform)}
        >
          {t('seq94.notify_btn')}
        </Button>
      )}
    </li>
  );
}
