import { ArrowRight } from 'lucide-react';
import { useI18n } from '../../../i18n/I18nProvider';
import { BridgeLink } from './BridgeLink';
import { bridgeUpdateNeeded, stripVersionPrefix } from './bridgeVersion';
import { findInstallers } from './installers';
import type { LocalBridgeCta } from './useLocalBridgeCta';
import './finder.css';

/**
 * Has no entry for "online", as that state needs no action. The check for "online" before the
 * button is therefore also what makes the lookup valid for the type checker.
 */
const bridgeLinks = {
  connect: 'tolva-bridge://connect',
  'other-account': 'tolva-bridge://connect',
  permissions: 'tolva-bridge://permissions',
  paused: 'tolva-bridge://open',
};

/**
 * The button for the next step with the bridge app on this Mac, such as installing, opening or
 * updating it.
 */
export function BridgeCta({
  auto: { local, latest, cta },
  onConnectClick,
}: Pick<LocalBridgeCta, 'auto' | 'onConnectClick'>) {
  const { t } = useI18n();
  // With "download" there is no bridge to act on, so the parent has to render the download card
  // itself.
  if (!local || cta === 'download') return null;
  // An unknown version becomes an empty string, which leaves two spaces in the translated hint.
  // The whitespace replacement at the hint paragraph closes that gap.
  const version = local.version ? `v${stripVersionPrefix(local.version)}` : '';
  const name = local.deviceName ?? 'Mac';
  const ready = { value0: local.permissionsReady };
  // All the pairs are built on each render and cta then picks one. A new cta value needs a pair
  // here, and also an entry in bridgeLinks if it has a button.
  const [buttonText, hint] = {
    connect: [
      t('Подключить этот Mac'),
      t('Tolva Bridge {value0} уже стоит на этом Mac ({value1}) — осталось подключить.', {
        value0: version,
        value1: name,
      }),
    ],
    'other-account': [
      t('Подключить к этому аккаунту'),
      t('Tolva Bridge на этом Mac привязан к другому аккаунту Tolva.'),
    ],
    permissions: [
      t('Разрешить управление экраном на этом Mac'),
      t('Этот Mac подключён. macOS ждёт права ({value0}/2).', ready),
    ],
    paused: [t('Открыть Tolva Bridge'), t('Bridge на паузе на этом Mac')],
    online: [
      null,
      t('Этот Mac ({value0}) в сети · Tolva Bridge {value1} · 2/2', {
        value0: name,
        value1: version,
      }),
    ],
  }[cta];
  // An update is offered only when the bridge is online, so that it does not compete with a more
  // urgent step such as connecting. Its link also needs installers, because it sits inside their
  // block.
  const update = cta === 'online' ? bridgeUpdateNeeded(local.version, latest) : null;
  const installers = findInstallers(latest);
  // Both cases open the same connect address, and only they tell the parent about the click.
  const isConnect = cta === 'connect' || cta === 'other-account';
  return (
    <div className={`bridge-r17g is-${cta}`} data-bridge-cta-r17g={cta}>
      {cta !== 'online' && (
        <BridgeLink
          href={bridgeLinks[cta]}
          variant="primary"
          data-bridge-cta-main-r17g={cta}
          onClick={isConnect ? onConnectClick : undefined}
        >
          {buttonText}
          {cta === 'permissions' && <ArrowRight aria-hidden="true" />}
        </BridgeLink>
      )}
      <p className={cta === 'online' ? 'is-ok' : undefined}>{hint?.replace(/\s+/g, ' ')}</p>
      {installers && (
        <div className="bridge-r17g__small">
          {update && (
            <BridgeLink
              href={update.pkgUrl ?? installers.pkg}
              variant="quiet"
              data-bridge-cta-small-r17g="update"
            >
              {t('Обновить Tolva Bridge (v{value0})', { value0: update.latest })}
            </BridgeLink>
          )}
          <BridgeLink
            href={installers.pkg}
            variant="quiet"
            data-bridge-cta-small-r17g={cta === 'online' ? 'add-another' : 'download-another'}
          >
            {cta === 'online'
              ? t('Добавить другой Mac (.pkg)')
              : t('Скачать для другого Mac (.pkg)')}
          </BridgeLink>
        </div>
      )}
    </div>
  );
}
