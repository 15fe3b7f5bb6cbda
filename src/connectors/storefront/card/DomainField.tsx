/*
 * Draws the input for a custom domain and, below it, the result of checking that domain. Each
 * change is passed to storefront.changeCustomDomain, and the host, hash or error come back through
 * the card. The component keeps no state of its own.
 */
import type { ConnectorMintSpec } from '../../../engine/connectors/types';
import { useI18n } from '../../../i18n/I18nProvider';
import { TextField } from '../../../shell/kit/TextField';
import { connectorFieldText, translateConnectorText } from '../../catalog/texts';
import type { CardPartProps } from './CardPartProps';

interface DomainFieldProps extends CardPartProps {
  domain: NonNullable<ConnectorMintSpec['customDomain']>;
}

/** The domain of the user's own instance of the service. */
export function DomainField({ spec, card, storefront, domain }: DomainFieldProps) {
  const { language, t } = useI18n();
  // All three values must agree before the confirmation appears: host and hash are present and
  // there is no error. The hash is cut to 12 characters on screen, and the title carries it in
  // full.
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
