/*
 * Lists the local and the cloud redirect address of an OAuth app, each with a copy button. A
 * successful copy is recorded in the card, which then decides which row shows the check mark.
 */
import { Check, Copy } from 'lucide-react';
import { writeClipboardText } from '../../../content/clipboard';
import type { ConnectorOAuthAppSpec } from '../../../engine/connectors/types';
import { useI18n } from '../../../i18n/I18nProvider';
import { IconButton } from '../../../shell/kit/IconButton';
import type { CardPartProps } from './CardPartProps';

interface RedirectAddressesProps extends CardPartProps {
  addresses: ConnectorOAuthAppSpec['redirectUris'];
}

/** The redirect URLs that the user enters in the provider's settings of the OAuth app. */
export function RedirectAddresses({ spec, card, storefront, addresses }: RedirectAddressesProps) {
  const { t } = useI18n();
  // The place doubles as the React key and as the value stored in card.copied. A row whose address
  // is empty or missing is skipped.
  const rows = [
    { place: 'local', label: t('Mac (локально)'), address: addresses.localLoopback },
    { place: 'cloud', label: t('Облако'), address: addresses.cloudHttps },
  ] as const;
  const copy = async (place: 'local' | 'cloud', address: string) => {
    // The mark is set only after the clipboard write reports success. Since copied holds a single
    // place, copying the cloud address after the local one moves the check mark.
    if (await writeClipboardText(address)) storefront.patchCard(spec, { copied: place });
  };
  return (
    <div className="wave1-redirects">
      <span>{t('Redirect URI для OAuth-приложения:')}</span>
      {rows.map(
        ({ place, label, address }) =>
          address && (
            <p key={place} data-redirect-uri={place}>
              <span>{label}</span>
              <code>{address}</code>
              <IconButton
                label={t('Скопировать Redirect URI ({value0})', { value0: label })}
                onClick={() => copy(place, address)}
              >
                {card.copied === place ? <Check aria-hidden="true" /> : <Copy aria-hidden="true" />}
              </IconButton>
            </p>
          ),
      )}
    </div>
  );
}
