/*
 * Draws the small badges of a connector card from its spec and from where the app runs. Up to
 * three kinds can appear together: permissions chosen at the provider, desktop only, and the
 * Connector Mint state. In the cloud, a download link may follow them. Most badges carry a longer
 * explanation as a tooltip, and their data attributes contain the connector's id.
 */
import type { ReactNode } from 'react';
import { useI18n } from '../../../i18n/I18nProvider';
import { Pill } from '../../../shell/kit/Pill';
import { DESKTOP_DOWNLOAD_PATH } from '../connectorSurface';
import type { CardPartProps } from './CardPartProps';

interface CardFlagsProps extends Pick<CardPartProps, 'spec'> {
  isCloud: boolean;
  isMintReady: boolean;
  needsDesktop: boolean;
}

/** Badges that show where the service runs and who controls its permissions. */
export function CardFlags({ spec, isCloud, isMintReady, needsDesktop }: CardFlagsProps) {
  const { t } = useI18n();
  const isMint = spec.authMode === 'mint_stdio';
  const isLocal = spec.authMode === 'local_stdio';
  // Avoids an empty container. A `local_stdio` connector outside the cloud gets no badge unless
  // its permissions are set at the provider, so nothing is rendered for it.
  if (!spec.permissionsOnProviderScreen && !isMint && !(isLocal && isCloud)) return null;

  // Without `title` the badge has no tooltip.
  const renderFlag = (
    dataAttributes: Record<`data-${string}`, string>,
    text: ReactNode,
    title?: string,
  ) => (
    <span className="wave1-flag" title={title} {...dataAttributes}>
      <Pill tone="muted">{text}</Pill>
    </span>
  );
  // The cloud check comes first, so `isMintReady` matters only outside the cloud. A ready template
  // in the cloud still gets the “works in Tolva Desktop” badge.
  const renderMintFlag = () => {
    if (isCloud) {
      return renderFlag(
        { 'data-mint-cloud-desktop-683': spec.id },
        t('Работает в Tolva Desktop'),
        t(
          'Шаблон Connector Mint запускается локально в Tolva Desktop: только чтение, ключ берётся из сейфа. В браузере он не работает.',
        ),
      );
    }
    return isMintReady
      ? renderFlag(
          { 'data-mint-desktop-ready-675': spec.id },
          t('Connector Mint · готов'),
          t(
            'Tolva на этом компьютере запускает шаблон Connector Mint: только чтение, ключ берётся из сейфа. Нажмите «Подключить» — Tolva проверит чтение и включит сервис.',
          ),
        )
      : renderFlag(
          { 'data-mint-staging-only': spec.id },
          t('Только локальный стенд (Connector Mint)'),
          t(
            'Connector Mint пока записывает манифест только на локальном стенде. В облаке и в обычной сборке Tolva Desktop шаблон появится отдельным выпуском.',
          ),
        );
  };
  // The conditions are independent, so a connector can show several badges. The link at the end
  // needs the cloud and a mint or local connector, and is left out when `needsDesktop` is true.
  return (
    <div className="wave1-card__flags">
      {spec.permissionsOnProviderScreen &&
        renderFlag(
          { 'data-permissions-provider-screen': spec.id },
          t('Права задаются на экране провайдера'),
          t(
            'Tolva не может заранее ограничить права этого сервиса: уровень доступа вы выбираете на странице входа провайдера. Действия с деньгами и изменения требуют вашего подтверждения.',
          ),
        )}
      {isCloud &&
        spec.local?.availability === 'desktop_macos' &&
        renderFlag(
          { 'data-cloud-desktop-only': spec.id, 'data-cloud-local-only': spec.id },
          t('Только на компьютере / Tolva Desktop (macOS)'),
        )}
      {isMint && renderMintFlag()}
      {isCloud && (isMint || isLocal) && !needsDesktop && (
        <a href={DESKTOP_DOWNLOAD_PATH} data-desktop-download="">
          {t('Скачать Tolva Desktop')}
        </a>
      )}
    </div>
  );
}
