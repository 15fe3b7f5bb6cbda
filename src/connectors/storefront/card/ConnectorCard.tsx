import { memo } from 'react';
import type { ConnectorSpec } from '../../../engine/connectors/types';
import { useI18n } from '../../../i18n/I18nProvider';
import { useStore } from '../../../shell/kit/useStore';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import { isAggregatorConnector } from '../../catalog/groups';
import { connectorNoticeText, translateConnectorText } from '../../catalog/texts';
import { connectorTechSummary } from '../../setup/authModes';
import { mintDesktopReady } from '../../setup/mintDesktop';
import { describeCard } from '../cardFacts';
import { initialConnectorCardState } from '../cardState';
import type { Storefront } from '../createStorefront';
import { CardActions } from './CardActions';
import { CardFlags } from './CardFlags';
import { CardHead } from './CardHead';
import { DomainField } from './DomainField';
import { LocalToolPart } from './LocalToolPart';
import { OAuthAppPart } from './OAuthAppPart';
import { RegionRow } from './RegionRow';
import { ScopeList } from './ScopeList';
import { TemplatePreview } from './TemplatePreview';
import { VaultKeyField } from './VaultKeyField';

const needsActionScopeHint = ({ id }: ConnectorSpec): boolean => id === 'zapier' || id === 'make';

const needsVaultKey = ({ authMode, mint }: ConnectorSpec): boolean =>
  authMode === 'api_key_vault' || (authMode === 'mint_stdio' && mint?.authType !== 'none');

interface ConnectorCardProps {
  spec: ConnectorSpec;
  storefront: Storefront;
  isFocused: boolean;
}

/** Shows a catalogue entry with all inputs that connecting it needs. */
export const ConnectorCard = memo(function ConnectorCard({
  spec,
  storefront,
  isFocused,
}: ConnectorCardProps) {
  const { language, t } = useI18n();
  const { settingsStore } = useWorkspace();
  const { id, mint, oauthApp, local, dcrScopes } = spec;
  const { isCloud } = storefront;
  const card = useStore(storefront, ({ cards }) => cards[id]) ?? initialConnectorCardState(spec);
  const capabilities = useStore(storefront, (state) => state.mint);
  const craftWrapperPath = useStore(settingsStore, ({ config }) => config?.craftWrapperPath);
  const server = useStore(settingsStore, ({ mcpServers }) =>
    mcpServers.find((one) => one.id === id),
  );
  const facts = describeCard(spec, card, { server, isCloud, craftWrapperPath });
  const summary = connectorTechSummary(spec, language);
  const part = { spec, card, storefront };

  return (
    <article
      className="wave1-card"
      title={summary}
      data-connector-id={id}
      data-default-enabled={String(spec.enabled)}
      data-env-name={mint?.envName || undefined}
      data-seq64-focus={isFocused ? 'true' : undefined}
      tabIndex={isFocused ? -1 : undefined}
    >
      <CardHead spec={spec} status={card.status} facts={facts} server={server} summary={summary} />
      <p className="wave1-card__notice">{connectorNoticeText(spec, language)}</p>
      {isAggregatorConnector(spec) && (
        <p className="wave1-card__notice" data-seq67-honest={id}>
          {t(
            'Запросы идут через ваш аккаунт на стороне агрегатора. Для почты, календаря и командных чатов рекомендуем прямые коннекторы Tolva',
          )}
        </p>
      )}
      {needsActionScopeHint(spec) && (
        <p className="wave1-card__notice" data-seq67-actions-hint={id}>
          {t('Включайте только нужные действия')}
        </p>
      )}
      <CardFlags
        spec={spec}
        isCloud={isCloud}
        isMintReady={mintDesktopReady(isCloud, capabilities)}
        needsDesktop={facts.needsDesktop}
      />
      {dcrScopes && dcrScopes.length > 0 && (
        <ScopeList
          label={
            spec.permissionsOnProviderScreen
              ? t('Запрашиваемые права (уровень доступа задаётся на экране провайдера):')
              : t('Права только на чтение:')
          }
          scopes={dcrScopes}
          dataAttributes={{ 'data-dcr-scopes': id }}
        />
      )}
      {local && <LocalToolPart {...part} local={local} />}
      <RegionRow {...part} />
      {mint?.customDomain && <DomainField {...part} domain={mint.customDomain} />}
      {needsVaultKey(spec) && !facts.needsDesktop && <VaultKeyField {...part} />}
      {oauthApp && <OAuthAppPart {...part} app={oauthApp} />}
      {card.authUrl && (
        <a
          className="button button--primary"
          href={card.authUrl}
          target="_blank"
          rel="noopener noreferrer"
          data-oauth-authorize-link=""
        >
          {t('Открыть вход через OAuth')}
        </a>
      )}
      {card.detail && (
        <p
          className={card.status === 'error' ? 'wave1-card__detail is-error' : 'wave1-card__detail'}
          role={card.status === 'error' ? 'alert' : 'status'}
        >
          {translateConnectorText(card.detail, language)}
        </p>
      )}
      {isCloud && mint && card.mintTemplateOpen665 && <TemplatePreview id={id} mint={mint} />}
      <CardActions {...part} facts={facts} />
    </article>
  );
});
