/*
 * Lets the user point a connector at a Vault key by picking it by name, accepting a suggested item
 * or typing a reference. All three ways write the same card.vaultRef through choose, so the picker
 * and the text field stay in step. The manual field is folded away when there is a picker and open
 * when there is none.
 */
import { useId } from 'react';
import { useI18n } from '../../../i18n/I18nProvider';
import { Button } from '../../../shell/kit/Button';
import { Field } from '../../../shell/kit/Field';
import { SelectBox } from '../../../shell/kit/SelectBox';
import { TextField } from '../../../shell/kit/TextField';
import { guessVaultItem, vaultLabelFor } from '../../setup/checks';
import { AdvancedSection } from './AdvancedSection';
import type { CardPartProps } from './CardPartProps';
import { useVaultChoice, VaultOptions } from './VaultOptions';

/**
 * Whether to hide the typed text. References to the Vault may be shown, but any other text may be
 * a key that was pasted into the wrong field.
 */
const isSecret = (typed: string) => typed.trim() !== '' && !/^\s*vault:/i.test(typed);

/** Selects the Vault key for the service. */
export function VaultKeyField({ spec, card, storefront }: CardPartProps) {
  const { t } = useI18n();
  const { hasBinding, items, hasChooser } = useVaultChoice(storefront);
  const listId = useId();
  // This text may be anything the user typed, not only a valid reference. The manual field masks
  // it unless it is blank or starts with "vault:", so "vault:k1" stays readable and "abc123" is
  // hidden.
  const { vaultRef } = card;
  const choose = (ref: string) => storefront.edit(spec, { vaultRef: ref });
  // A null label means that the reference matches no listed item. The picker then falls back to
  // its empty option, while the manual field keeps the text.
  const pickedLabel = vaultLabelFor(vaultRef, items);
  const guessed = hasChooser ? guessVaultItem(spec, items) : null;
  // The suggestion disappears once it is in use: for a guessed item with id "k1", the button shows
  // while vaultRef is empty or names another item, and goes when it equals "vault:k1".
  const isGuessOpen = guessed && vaultRef !== `vault:${guessed.id}`;

  const placeholder = hasChooser
    ? t('Ссылка на запись сейфа (для опытных)')
    : hasBinding
      ? t('Сначала добавьте ключ в сейф')
      : t('Ключи из сейфа — в Tolva Desktop');
  // The tooltip tells where the key will go: into an HTTP header if the spec has a key section,
  // otherwise into an environment variable. An empty header name is shown as Authorization.
  const destination = spec.key
    ? `${t('Заголовок')}: ${spec.key.headerName || 'Authorization'} (${spec.key.prefix === '' ? t('без Bearer') : 'Bearer'})`
    : `${t('Переменная окружения')}: ${spec.mint?.envName}`;

  return (
    <>
      {hasChooser && (
        <div className="wave1-vault-choose" data-vault-choose-665={spec.id}>
          <Field label={t('Ключ из сейфа')}>
            {(control) => (
              <SelectBox
                {...control}
                aria-label={t('Ключ {value0} из сейфа', { value0: spec.name })}
                data-vault-pick-665={spec.id}
                value={pickedLabel === null ? '' : vaultRef}
                onChange={(event) => choose(event.target.value)}
              >
                <option value="">{t('— выберите ключ по имени —')}</option>
                <VaultOptions items={items} />
              </SelectBox>
            )}
          </Field>
          {isGuessOpen && (
            <Button
              size="sm"
              data-vault-autofill-665={spec.id}
              onClick={() => choose(`vault:${guessed.id}`)}
            >
              {t('Взять «{value0}»', { value0: guessed.label })}
            </Button>
          )}
          {pickedLabel !== null && (
            <p className="field__hint" data-vault-picked-665={spec.id}>
              {t('Выбран ключ из сейфа: «{value0}». Сам ключ не покидает сейф.', {
                value0: pickedLabel,
              })}
            </p>
          )}
        </div>
      )}
      <AdvancedSection
        isFolded={hasChooser}
        label={t('Расширенные настройки')}
        dataAttributes={{ 'data-vault-manual-665': spec.id }}
      >
        <TextField
          label={t('Ключ из сейфа')}
          title={destination}
          type={isSecret(vaultRef) ? 'password' : 'text'}
          placeholder={placeholder}
          data-vault-ref={spec.id}
          list={listId}
          autoComplete="off"
          spellCheck={false}
          value={vaultRef}
          onChange={(event) => choose(event.target.value)}
        />
        <datalist id={listId}>
          <VaultOptions items={items} />
        </datalist>
      </AdvancedSection>
    </>
  );
}
