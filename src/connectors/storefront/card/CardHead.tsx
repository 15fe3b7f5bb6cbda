/*
 * Draws the top row of a connector card, with its icon, name, category, sign-in mode and badges.
 * CardHead takes the stored status and the derived facts from its caller and merges them into one
 * status badge, with a separate badge for on or off. DegradedBadge decides for itself whether it
 * appears, from the connector id and the server record.
 */
import type { ConnectorSpec } from '../../../engine/connectors/types';
import type { McpServer } from '../../../engine/records/workspaceTypes';
import { useI18n } from '../../../i18n/I18nProvider';
import { Pill } from '../../../shell/kit/Pill';
import { isProviderDegraded } from '../../catalog/health';
import { CONNECTOR_ICONS } from '../../catalog/icons';
import {
  connectorCategoryText,
  connectorSubtitleText,
  localizedConnectorName,
} from '../../catalog/texts';
import { useAggregatorHealth } from '../../catalog/useAggregators';
import { authModeLabel, cardStatusLabel, isVerifiedStatus } from '../../setup/authModes';
import type { CardFacts } from '../cardFacts';
import type { ConnectorCardState } from '../cardState';

interface CardHeadProps {
  spec: ConnectorSpec;
  status: ConnectorCardState['status'];
  facts: CardFacts;
  server: McpServer | undefined;
  summary: string;
}

/** The name, the description and the status of the service. */
export function CardHead({ spec, status, facts, server, summary }: CardHeadProps) {
  const { language, t } = useI18n();
  // An icon name that the table lacks falls back to Boxes, and the check on Icon in the markup
  // covers the case where that is absent too.
  const Icon = CONNECTOR_ICONS[spec.icon] ?? CONNECTOR_ICONS.Boxes;
  const subtitle = connectorSubtitleText(spec, language);
  const { isOn, isConnected } = facts;

  // The order matters: an error outranks a live connection, so a connected service whose last
  // status is 'error' shows the warning badge and not the green one. A connected service shows
  // 'connected' whatever other status is stored. Only then does the stored status pick its own
  // label and tone.
  const [shownStatus, tone, text] =
    status === 'error'
      ? ([status, 'warning', t('connectors.error')] as const)
      : isConnected
        ? (['connected', 'success', t('Подключено')] as const)
        : ([
            status,
            isVerifiedStatus(status) ? 'success' : 'muted',
            t(cardStatusLabel(status)),
          ] as const);
  return (
    <header className="wave1-card__head">
      <span className="connection-mini-icon" aria-hidden="true">
        {Icon && <Icon />}
      </span>
      <div className="wave1-card__name">
        <h4>
          {localizedConnectorName(spec, language)}
          {subtitle && <small> · {subtitle}</small>}
        </h4>
        <p title={summary}>
          {connectorCategoryText(spec, language)} · {authModeLabel(spec, language)}
        </p>
      </div>
      <div className="wave1-card__badges">
        <span data-seq64-status={shownStatus}>
          <Pill tone={tone}>{text}</Pill>
        </span>
        <Pill tone={isOn ? 'success' : 'muted'}>{isOn ? t('Вкл.') : t('Выкл.')}</Pill>
        <DegradedBadge id={spec.id} server={server} />
      </div>
    </header>
  );
}

function DegradedBadge({ id, server }: { id: string; server: McpServer | undefined }) {
  const { t } = useI18n();
  // The return value is not used. The call has to stay above the early return, because React needs
  // the same hooks in the same order on each render.
  useAggregatorHealth();
  if (!isProviderDegraded(id, server)) return null;
  return (
    <span data-seq67-degraded={id}>
      <Pill tone="warning">{t('Провайдер временно работает с перебоями')}</Pill>
    </span>
  );
}
