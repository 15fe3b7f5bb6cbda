/*
 * Collects what the user needs to set up their own OAuth app: client ID, client secret, redirect
 * addresses, scopes and links to instructions. The client ID is an ordinary controlled field
 * stored in the card, while the secret is left to ClientSecretField. The remaining sections only
 * present data from the app spec.
 */
import type { ConnectorOAuthAppSpec } from '../../../engine/connectors/types';
import { useI18n } from '../../../i18n/I18nProvider';
import { TextField } from '../../../shell/kit/TextField';
import { connectorFieldText } from '../../catalog/texts';
import { setupConsoleUrl } from '../../setup/checks';
import type { CardPartProps } from './CardPartProps';
import { ClientSecretField, stripVaultPrefix } from './ClientSecretField';
import { RedirectAddresses } from './RedirectAddresses';
import { ScopeList } from './ScopeList';

/** Settings of the OAuth app that the user creates at the provider. */
export function OAuthAppPart({ app, ...part }: CardPartProps & { app: ConnectorOAuthAppSpec }) {
  const { language, t } = useI18n();
  // The rest object leaves out app, so it can be spread into the child parts as their shared
  // props. ClientSecretField is keyed by card.secretNonce: a new nonce mounts it again with an
  // empty input, which a render alone could not do because React does not control that value.
  const { spec, card, storefront } = part;
  const setupUrl = setupConsoleUrl(app.setupDocsUrl);
  // The flag changes only the wording above the scopes and a data attribute. The list itself is
  // the same either way.
  const sendsScopes = app.sendScopesInOAuthPayload;
  return (
    <div className="wave1-oauth-app" data-oauth-app={spec.id}>
      <TextField
        label="Client ID"
        placeholder={`Client ID (${t('в сейфе')}: ${stripVaultPrefix(app.clientIdVaultHint)})`}
        data-oauth-client-id={spec.id}
        autoComplete="off"
        spellCheck={false}
        value={card.clientId}
        onChange={(event) => storefront.edit(spec, { clientId: event.target.value })}
      />
      <ClientSecretField key={card.secretNonce} {...part} app={app} />
      <RedirectAddresses {...part} addresses={app.redirectUris} />
      <ScopeList
        label={
          sendsScopes
            ? t('Права только на чтение:')
            : t('Права только на чтение (выдаются по роли, в запросе не передаются):')
        }
        scopes={app.readOnlyScopes}
        dataAttributes={{ 'data-send-scopes': String(sendsScopes) }}
      />
      {app.scopesNote && (
        <p className="field__hint">{connectorFieldText(app.scopesNote, language)}</p>
      )}
      {(setupUrl || app.internalGuideRef) && (
        <p className="wave1-links">
          {setupUrl && (
            <a href={setupUrl} target="_blank" rel="noopener noreferrer" data-oauth-setup-link="">
              {t('Создать OAuth-приложение')}
            </a>
          )}
          {app.internalGuideRef && (
            <span>
              {t('Пошаговая инструкция:')} {app.internalGuideRef}
            </span>
          )}
        </p>
      )}
    </div>
  );
}
