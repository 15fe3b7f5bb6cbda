import { Cloud, Laptop } from 'lucide-react';
import { jsonInit } from '../../engine/callApi';
import { fetchEngineJson } from '../../engine/client/engineFetch';
import { canSendReports } from '../../engine/endpoints/canSendReports';
import { asTrue, parseRecord } from '../../engine/records/coerce';
import { storedValue } from '../../engine/storedValue';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { useQuery } from '../../shell/kit/useQuery';
import { useStore } from '../../shell/kit/useStore';

type Platform = 'mac' | 'windows';

/**
 * Whether the owner wants a notice when subscriptions on Macs or Windows computers can pay for
 * guests.
 */
const platformNotifications = storedValue<Record<Platform, boolean>>({
  key: 'tolva.seq94.notify.v1',
  initial: { mac: false, windows: false },
  read(text) {
    const { mac, windows } = parseRecord(text);
    return { mac: asTrue(mac), windows: asTrue(windows) };
  },
  write: JSON.stringify,
});

/** Informs the developers that the owner waits for this platform, once for each platform. */
function requestPlatformNotification(platform: Platform): void {
  const requested = platformNotifications.read();
  if (requested[platform]) return;
  platformNotifications.set({ ...requested, [platform]: true });
  const text = `[notify-demand] share-bridge-${platform}`;
  void fetchEngineJson('/api/feedback', jsonInit('POST', { text, source: 'tolva-web-notify' }));
}

interface PaySourceChipsProps {
  hasSubscription: boolean;
  hasPool: boolean;
}

/**
 * Shows where a subscription must be connected to pay for guests. Only the cloud is supported so
 * far. For Macs and Windows computers, the owner can ask to be notified.
 */
export function PaySourceChips({ hasSubscription, hasPool }: PaySourceChipsProps) {
  const { t } = useI18n();
  const { answer: canNotify } = useQuery('receiver', canSendReports);
  return (
    <div className="pay-source" data-seq94-src="">
      <span>{t('seq94.src_label')}</span>
      <ul>
        <li aria-current="true" data-seq94-src-opt="cloud">
          <Cloud aria-hidden="true" />
          {t('seq94.src_cloud')}
        </li>
        <PlatformChip platform="mac" canNotify={canNotify === true} />
        <PlatformChip platform="windows" canNotify={canNotify === true} />
      </ul>
      <small data-seq94-soon-hint="">{t('seq94.soon_hint')}</small>
      {!hasSubscription && hasPool && <small data-seq94-no-cloud="">{t('seq94.no_cloud')}</small>}
    </div>
  );
}

const platformTexts = { mac: 'seq94.src_mac', windows: 'seq94.src_win' };
const confirmationTexts = { mac: 'seq94.notify_mac_done', windows: 'seq94.notify_win_done' };

interface PlatformChipProps {
  platform: Platform;
  /** False if the developers would not learn that the owner waits for the platform. */
  canNotify: boolean;
}

function PlatformChip({ platform, canNotify }: PlatformChipProps) {
  const { t } = useI18n();
  const isRequested = useStore(platformNotifications, (requests) => requests[platform]);
  return (
    <li data-seq94-src-opt={`local_computer_${platform}`} data-seq94-platform={platform}>
      <Laptop aria-hidden="true" />
      {t(platformTexts[platform])}
      {canNotify && isRequested && (
        <span role="status" data-seq94-notify-done={platform}>
          {t(confirmationTexts[platform])}
        </span>
      )}
      {canNotify && !isRequested && (
        <Button
          size="sm"
          variant="ghost"
          data-seq94-notify={platform}
          onClick={() => requestPlatformNotification(platform)}
        >
          {t('seq94.notify_btn')}
        </Button>
      )}
    </li>
  );
}
