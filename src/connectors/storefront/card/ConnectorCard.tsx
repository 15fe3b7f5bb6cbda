/*
 * Assembles the whole card of one connector and chooses which inputs it shows. ConnectorCard reads
 * the card state and the minting capabilities from the storefront, and the server record and
 * wrapper path from the settings store, then derives the facts that the head, the flags and the
 * actions share. The optional sections follow from the spec, and each gets the same spec, card and
 * storefront. Edits go back through storefront methods, and the card is drawn again from the
 * store. RegionRow, DomainField and TemplatePreview are the sections defined here.
 */
import { memo } from 'react';
import type { ConnectorMintSpec, ConnectorSpec } from '../../../engine/connectors/types';
import { useI18n } from '../../../i18n/I18nProvider';
import { TextField } from '../../../shell/kit/TextField';
import { useStore } from '../../../shell/kit/useStore';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import { isAggregatorConnector } from '../../catalog/groups';
import {
  connectorFieldText,
  connectorNoticeText,
  translateConnectorText,
} from '../../catalog/texts';
import { connectorTechSummary } from '../../setup/authModes';
import { mintDesktopReady } from '../../setup/mintDesktop';
import { connectorUrlForRegion } from '../../setup/registration';
import { describeCard } from '../cardFacts';
import { initialConnectorCardState } from '../cardState';
import type { Storefront } from '../createStorefront';
import { CardActions } from './CardActions';
import { CardFlags } from './CardFlags';
import { CardHead } from './CardHead';
import type { CardPartProps } from './CardPartProps';
import { LocalToolPart } from './LocalToolPart';
import { OAuthAppPart } from './OAuthAppPart';
import { ScopeList } from './ScopeList';
import { VaultKeyField } from './VaultKeyField';

/**
 * These two connectors get an extra notice that asks the user to turn on only the actions they
 * need. The match is on the exact id.
 */
const needsActionScopeHint = ({ id }: ConnectorSpec): boolean => id === 'zapier' || id === 'make';

/**
 * A mint_stdio connector needs a key unless its mint spec says 'none'. If the mint spec is absent,
 * the comparison is undefined against 'none', which counts as needing a key. For other modes, only
 * api_key_vault asks for one.
 */
const needsVaultKey = ({ authMode, mint }: ConnectorSpec): boolean =>
  authMode === 'api_key_vault' || (authMode === 'mint_stdio' && mint?.authType !== 'none');

/**
 * The card is wrapped in memo, so a parent's render reaches it only when one of these three props
 * changes by identity. Changes in the stores still arrive through useStore. When isFocused is
 * true, the article gets tabIndex -1, so code can move focus to it without adding a stop to the
 * Tab order.
 */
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
  // Until the storefront holds an entry for this id, the card is drawn from the initial state made
  // from the spec. That fallback is used for drawing only and is not written to the store here.
  const card = useStore(storefront, ({ cards }) => cards[id]) ?? initialConnectorCardState(spec);
  const capabilities = useStore(storefront, (state) => state.mint);
  const craftWrapperPath = useStore(settingsStore, ({ config }) => config?.craftWrapperPath);
  // The result is undefined while no server with the connector's id is in the settings, and the
  // facts and the head must accept that.
  const server = useStore(settingsStore, ({ mcpServers }) =>
    mcpServers.find((one) => one.id === id),
  );
  // The facts are worked out once per render and passed down, so that the head, the flags and the
  // actions agree about the same state.
  const facts = describeCard(spec, card, { server, isCloud, craftWrapperPath });
  const summary = connectorTechSummary(spec, language);
  const part = { spec, card, storefront };

  // Most sections depend on the spec, but three also depend on state: the key field is left out
  // when the connector needs the desktop app, the sign-in link appears once card.authUrl is
  // filled, and the template preview needs a cloud storefront and an open flag on the card. The
  // detail text is announced as an alert for an error and as a polite status otherwise.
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

/** The URL of the service, with a choice of regions if it has several. */
function RegionRow({ spec, card, storefront }: CardPartProps) {
  // The hook comes before the early returns below, so that it runs on each render whether or not
  // there is anything to show.
  const { t } = useI18n();
  const endpoint = connectorUrlForRegion(spec, card.region);
  // A missing list and an empty one are treated alike: with no regions there is only the plain
  // address, and with no address either the row disappears.
  if (!spec.regions?.length) {
    if (!endpoint) return null;
    return (
      <p className="wave1-fact">
        {t('Адрес сервиса:')} <code>{endpoint}</code>
      </p>
    );
  }
  return (
    // biome-ignore lint/a11y/useSemanticElements: a `fieldset` is for form fields, and this group has only buttons
    <div className="wave1-region-row" role="group" aria-label={`${t('Регион')} ${spec.name}`}>
      <span>{t('Регион:')}</span>
      {spec.regions.map(({ id, label }) => {
        // If card.region matches none of the ids, no button is shown as pressed. Clicking one
        // stores its id, and the next render works out the endpoint from it.
        const isChosen = id === card.region;
        return (
          <button
            key={id}
            type="button"
            className={isChosen ? 'wave1-region is-active' : 'wave1-region'}
            aria-pressed={isChosen}
            onClick={() => storefront.edit(spec, { region: id })}
          >
            {label}
          </button>
        );
      })}
      {endpoint && <code>{endpoint}</code>}
    </div>
  );
}

/**
 * The caller checks mint.customDomain before it renders the field, so the type can rule out null
 * and undefined here.
 */
interface DomainFieldProps extends CardPartProps {
  domain: NonNullable<ConnectorMintSpec['customDomain']>;
}

/** The domain of the user's own instance of the service. */
function DomainField({ spec, card, storefront, domain }: DomainFieldProps) {
  const { language, t } = useI18n();
  // The host, the hash and the error are results kept in the card, and nothing is checked in this
  // component. The confirmation needs both host and hash and no error, so an older result is not
  // shown beside a new error. Only the first 12 characters of the hash are visible, and the title
  // holds the full values. Typing goes through changeCustomDomain and not through the plain edit
  // that the region buttons use.
  const { computedHost: host, computedSha256: sha256, domainError } = card;
  return (
    <>
      <TextField
        label={connectorFieldText(domain.label, language)}
        hint={connectorFieldText(domain.helpText, language)}
        error={domainError && translateConnectorText(domainError, language)}
        placeholder={domain.placeholder}
        inputMode="url"
        autoComplete="off"
        spellCheck={false}
        value={card.customDomain}
        onChange={(event) => storefront.changeCustomDomain(spec, event.target.value)}
      />
      {host && sha256 && !domainError && (
        <p className="wave1-fact" title={`--cred-host=${host} · --manifest-sha256=${sha256}`}>
          <code>{t('Домен проверен: {value0}', { value0: host })}</code>{' '}
          <code>{t('Подпись: {value0}…', { value0: sha256.slice(0, 12) })}</code>
        </p>
      )}
    </>
  );
}

/** Previews a read-only template on devices that cannot run it. */
function TemplatePreview({ id, mint }: { id: string; mint: ConnectorMintSpec }) {
  const { t } = useI18n();
  // The host and the base path are joined with nothing between them, so the slash has to come from
  // one of the two: "api.example" and "/v1" give "api.example/v1". The hash row is left out when
  // the spec has no hash. Otherwise it shows the first 16 characters, with the whole hash in the
  // title.
  const { defaultHost, basePath, authType, envName, expectedManifestSha256: sha256 } = mint;
  return (
    <dl className="wave1-mint-template" data-mint-template-665={id}>
      <dt>{t('Хост API')}</dt>
      <dd>
        <code>{defaultHost + basePath}</code>
      </dd>
      <dt>{t('Доступ')}</dt>
      <dd>
        {authType === 'none'
          ? t('Только чтение · без ключа')
          : t('Только чтение · ключ из сейфа ({value0})', { value0: envName })}
      </dd>
      {sha256 && (
        <>
          <dt>{t('Отпечаток шаблона')}</dt>
          <dd title={sha256}>
            <code>{`${sha256.slice(0, 16)}…`}</code>
          </dd>
        </>
      )}
      <dt>{t('Запуск')}</dt>
      <dd>{t('Выключен — включаете только вы после проверки чтения')}</dd>
    </dl>
  );
}
