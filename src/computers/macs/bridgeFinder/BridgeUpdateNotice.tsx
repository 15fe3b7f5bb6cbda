/*
 * Shows the installed and the latest version with a link to the installer, worded more strongly if
 * the update is required.
 */
import { useI18n } from '../../../i18n/I18nProvider';
import { BridgeLink } from './BridgeLink';
import type { BridgeUpdate } from './bridgeVersion';
import type { BridgeInstallers } from './installers';

interface BridgeUpdateNoticeProps {
  update: BridgeUpdate | null;
  installers: BridgeInstallers | null;
}

export function BridgeUpdateNotice({ update, installers }: BridgeUpdateNoticeProps) {
  const { t } = useI18n();
  // The address published with the update goes first, and the general installer is the fallback.
  // With neither there is nothing to link to, so the notice stays hidden even if an update exists.
  const installer = update?.pkgUrl ?? installers?.pkg;
  if (!update || !installer) return null;
  const { kind, mac, latest } = update;
  const versions = { value0: mac, value1: latest };
  return (
    <div className={`find-bridge-r17f__update is-${kind}`} data-find-bridge-update-r17f={kind}>
      <span>
        {kind === 'required'
          ? t('Нужно обновление: на Mac v{value0}, последняя v{value1}', versions)
          : t('Доступно обновление: на Mac v{value0}, последняя v{value1}', versions)}
      </span>
      <BridgeLink href={installer} variant="primary" data-find-bridge-act-r17f="update">
        {t('Обновить Tolva Bridge (v{value0})', { value0: latest })}
      </BridgeLink>
    </div>
  );
}
