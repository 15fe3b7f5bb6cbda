/*
 * Lets the user paste an OAuth client secret or pick a Vault item in its place. Typing and picking
 * both end in updateSecret, which hands the text straight to the storefront, and no value comes
 * back from the card into the input. What returns is card.secretLabel, the name shown once a Vault
 * item is picked. The Vault state from useVaultChoice decides the label, the placeholder, the
 * picker and the hints.
 */
import { useId, useRef } from 'react';
import type { ConnectorOAuthAppSpec } from '../../../engine/connectors/types';
import { useI18n } from '../../../i18n/I18nProvider';
import { Field } from '../../../shell/kit/Field';
import { SelectBox } from '../../../shell/kit/SelectBox';
import type { CardPartProps } from './CardPartProps';
import { useVaultChoice, VaultOptions } from './VaultOptions';

interface ClientSecretFieldProps extends CardPartProps {
  app: ConnectorOAuthAppSpec;
}

/**
 * Drops one leading "vault:" in upper or lower case, so "Vault:crm-id" becomes "crm-id". The same
 * text further inside the hint stays.
 */
export const stripVaultPrefix = (hint: string) => hint.replace(/^vault:/i, '');

/**
 * The field for the secret of an OAuth app. React does not control its value, so that the secret
 * never becomes part of the page's state.
 */
export function ClientSecretField({ spec, card, storefront, app }: ClientSecretFieldProps) {
  const { t } = useI18n();
  const { hasBinding, items, hasChooser } = useVaultChoice(storefront);
  // The picker needs this handle to write into the input, since no value prop does it. To empty
  // the field from outside, the component has to be mounted anew, which OAuthAppPart does through
  // its key.
  const field = useRef<HTMLInputElement>(null);
  // A generated id keeps the datalist of one card apart from those of other cards on the same
  // page.
  const listId = useId();

  const updateSecret = (secret: string) => storefront.setClientSecret(spec, secret);
  // Setting the value through the DOM does not fire the input's onChange, so the storefront must
  // be told separately. Without the second step the field would show the reference while the
  // storefront kept the earlier secret. Going back to the first option passes an empty string,
  // which clears the input and is reported in the same way.
  const selectVaultItem = (ref: string) => {
    if (field.current) field.current.value = ref;
    updateSecret(ref);
  };

  const placeholder = hasChooser
    ? t('Выберите запись сейфа или вставьте Client Secret')
    : hasBinding
      ? t('Сначала добавьте секрет в сейф или вставьте Client Secret')
      : t('Вставьте Client Secret');
  const secretHint = stripVaultPrefix(app.clientSecretVaultHint);
  // If nothing is left of the hint after the prefix is cut, this is an empty string and React
  // draws nothing for it.
  const example = secretHint && t(' (например, "{value0}")', { value0: secretHint });

  return (
    <>
      <Field
        label={
          <>
            {hasBinding ? 'Client Secret (Vault)' : 'Client Secret'}
            {!app.clientSecretRequired && <small> {t('необязательно')}</small>}
          </>
        }
      >
        {(control) => (
          <input
            {...control}
            ref={field}
            className="text-input"
            type="password"
            placeholder={placeholder}
            data-oauth-client-secret={spec.id}
            list={hasChooser ? listId : undefined}
            autoComplete="new-password"
            onChange={(event) => updateSecret(event.target.value)}
          />
        )}
      </Field>
      {hasChooser && (
        <>
          <datalist id={listId}>
            <VaultOptions items={items} />
          </datalist>
          <Field label={t('Выбрать из сейфа:')}>
            {(control) => (
              <SelectBox
                {...control}
                aria-label={t('Выбрать Client Secret {value0} из сейфа', { value0: spec.name })}
                data-oauth-vault-pick={spec.id}
                defaultValue=""
                onChange={(event) => selectVaultItem(event.target.value)}
              >
                <option value="">{t('— запись по имени —')}</option>
                <VaultOptions items={items} />
              </SelectBox>
            )}
          </Field>
        </>
      )}
      {card.secretLabel !== null && (
        <p className="field__hint" data-oauth-vault-picked-665={spec.id}>
          {t('Из сейфа: «{value0}». Сам секрет не покидает сейф.', { value0: card.secretLabel })}
        </p>
      )}
      {hasChooser && (
        <p className="field__hint" data-oauth-secret-hint={spec.id}>
          {t('Рекомендуем запись из сейфа')}
          {example}
          {t(
            ': выберите её по имени в списке, и Tolva сам подставит ссылку на запись. Само значение скрыто, один раз уходит в движок и не хранится в браузере.',
          )}
        </p>
      )}
      {hasBinding && !hasChooser && (
        <p className="field__hint" data-oauth-vault-empty={spec.id}>
          {t(
            'Сначала добавьте секрет в сейф или вставьте Client Secret. Само значение скрыто, один раз уходит в движок и не хранится в браузере.',
          )}
        </p>
      )}
      {!hasBinding && (
        <p className="field__hint" data-oauth-secret-hint-neutral={spec.id}>
          {t('Значение скрыто: оно один раз уходит в движок и не хранится в браузере.')}
        </p>
      )}
    </>
  );
}
