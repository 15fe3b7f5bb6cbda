/*
 * Chooses the buttons at the bottom of a connector card. `facts.actions` selects one of four
 * layouts: a template preview, a desktop download, a single confirmation button, or the usual
 * three buttons to configure, test and turn on. The components keep no state of their own: clicks
 * go to the storefront, and progress comes back through `card.busy`. While an action runs on the
 * card, the buttons that start another one are disabled.
 */
import type { ReactNode } from 'react';
import { useI18n } from '../../../i18n/I18nProvider';
import { Button } from '../../../shell/kit/Button';
import { Spinner } from '../../../shell/kit/Spinner';
import type { CardFacts } from '../cardFacts';
import { DESKTOP_DOWNLOAD_PATH } from '../connectorSurface';
import type { CardPartProps } from './CardPartProps';

/**
 * Keyed by `spec.authMode`. The values are Russian source texts that still have to go through `t`.
 */
const configureLabels = {
  oauth_dcr: 'Подключить OAuth',
  oauth_static_app: 'Сохранить и подключить',
  api_key_vault: 'Подключить',
  mint_stdio: 'Подключить',
  local_stdio: 'Подключить',
};

export function CardActions({ facts, ...part }: CardPartProps & { facts: CardFacts }) {
  const { t } = useI18n();
  const { spec, card, storefront } = part;
  // Passes a fixed `true`, because the confirmation layout can only turn the connector on.
  const enable = () => storefront.toggleConnector(spec, true);

  if (facts.actions === 'template') return <TemplateActions {...part} />;
  if (facts.actions === 'download') {
    return (
      <div className="wave1-card__actions" data-desktop-route-actions-665={spec.id}>
        <DownloadLink dataAttributes={{ 'data-desktop-route-cta-665': spec.id }}>
          {t('Скачать Tolva Desktop (Mac)')}
        </DownloadLink>
      </div>
    );
  }
  if (facts.actions === 'confirm') {
    return (
      <div className="wave1-card__actions" data-oauth-confirm-665={spec.id}>
        <Button
          variant="primary"
          data-oauth-confirm-enable-665={spec.id}
          disabled={card.busy !== null}
          onClick={enable}
        >
          {card.busy === 'toggle' && <Spinner />}
          {t('Включить {value0}', { value0: spec.name })}
        </Button>
      </div>
    );
  }
  // Values of `facts.actions` not handled above get the three standard buttons.
  return <DefaultActions {...part} facts={facts} />;
}

function DefaultActions({ spec, card, storefront, facts }: CardPartProps & { facts: CardFacts }) {
  const { t } = useI18n();
  const { isOn, canEnable, nextStep } = facts;
  const isBusy = card.busy !== null;
  // Only turning on can be locked. A connector that is on can be turned off even when `canEnable`
  // is false.
  const isLocked = !isOn && !canEnable;
  // Selects the label of the first button. An enabled `api_key_vault` connector gets the “save”
  // label, while an enabled `oauth_dcr` connector keeps “Подключить OAuth”.
  const staysOn = isOn && !spec.authMode.startsWith('oauth');
  // Adds the service name, because the same buttons repeat on each card. It also keeps the first
  // button named while a spinner replaces its text. The tests find buttons by this form, such as
  // “Turn on: GitHub”.
  const getAriaLabel = (text: string) => ({ 'aria-label': `${text}: ${spec.name}` });
  const configureLabel = staysOn ? t('Сохранить (выкл.)') : t(configureLabels[spec.authMode]);
  const readLabel = t('Проверить чтение');
  const toggleLabel = isOn ? t('connectors.turn_off') : t('connectors.turn_on');
  // `nextStep` has one value, so at most one button is highlighted. `card.domainError` blocks only
  // the first button; testing and toggling remain available.
  return (
    <div className="wave1-card__actions">
      <Button
        size="sm"
        variant={nextStep === 'configure' ? 'primary' : 'secondary'}
        {...getAriaLabel(configureLabel)}
        disabled={isBusy || card.domainError !== null}
        onClick={() => storefront.configureConnector(spec)}
      >
        {card.busy === 'configure' ? <Spinner /> : configureLabel}
      </Button>
      <Button
        size="sm"
        {...getAriaLabel(readLabel)}
        disabled={isBusy}
        onClick={() => storefront.testConnectorRead(spec)}
      >
        {card.busy === 'test' && <Spinner />}
        {readLabel}
      </Button>
      <Button
        size="sm"
        variant={nextStep === 'enable' ? 'primary' : 'secondary'}
        {...getAriaLabel(toggleLabel)}
        disabled={isBusy || isLocked}
        title={isLocked ? t('Сначала нажмите «Проверить чтение»') : undefined}
        onClick={() => storefront.toggleConnector(spec, !isOn)}
      >
        {card.busy === 'toggle' && <Spinner />}
        {toggleLabel}
      </Button>
    </div>
  );
}

function TemplateActions({ spec, card, storefront }: CardPartProps) {
  const { t } = useI18n();
  // Stored on the card in the storefront, because this component draws only the button and not the
  // template itself.
  const isOpen = card.mintTemplateOpen665;
  return (
    <div className="wave1-card__actions" data-mint-preview-actions-665={spec.id}>
      <p className="field__hint" data-mint-cloud-caption-683={spec.id}>
        {t(
          '10 карточек Connector Mint работают локально в Tolva Desktop — скачайте приложение, чтобы подключить их в 1 клик, или посмотрите настройки шаблона сейчас.',
        )}
      </p>
      <DownloadLink dataAttributes={{ 'data-mint-download-683': spec.id }}>
        {t('Скачать Tolva Desktop')}
      </DownloadLink>
      <Button
        size="sm"
        data-mint-view-template-665={spec.id}
        aria-expanded={isOpen}
        onClick={() => storefront.patchCard(spec, { mintTemplateOpen665: !isOpen })}
      >
        {isOpen ? t('Скрыть шаблон') : t('Показать шаблон')}
      </Button>
    </div>
  );
}

interface DownloadLinkProps {
  dataAttributes: Record<`data-${string}`, string>;
  children: ReactNode;
}

/**
 * The caller's attributes are spread last, so they would replace a fixed attribute with the same
 * name.
 */
function DownloadLink({ dataAttributes, children }: DownloadLinkProps) {
  return (
    <a
      className="button button--primary button--sm"
      href={DESKTOP_DOWNLOAD_PATH}
      data-desktop-download=""
      {...dataAttributes}
    >
      {children}
    </a>
  );
}
