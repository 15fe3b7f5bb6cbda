import { type FormEvent, useId, useState } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { useStore } from '../../shell/kit/useStore';
import { normalizeBrowserUrl } from './browserUrls';
import type { BrowserStream } from './useBrowserStream';
import './AddressField.css';

interface AddressFieldProps {
  stream: BrowserStream;
  /** Resolves to whether the page was opened. */
  onGo: (typed: string) => Promise<boolean>;
  /** The error text for an address that was not opened, unless the engine sends a reason. */
  errorText: string;
  placeholder?: string;
  disabled?: boolean;
  readOnly?: boolean;
}

/** Shows the URL of the page and opens another one. */
export function AddressField({ stream, onGo, errorText, placeholder, ...rest }: AddressFieldProps) {
  const { t } = useI18n();
  const errorId = useId();
  const url = useStore(stream.state, (state) => state.url);
  /** The text that the user is typing, or null to show the page's URL. */
  const [typed, setTyped] = useState<string | null>(null);
  const [hasFailed, setHasFailed] = useState(false);
  const [isExplained, setIsExplained] = useState(false);

  async function submit(event: FormEvent<HTMLFormElement>): Promise<void> {
    event.preventDefault();
    const field = event.currentTarget.querySelector('input');
    const address = typed ?? url;
    const hasOpened = await onGo(address);
    const { notice, control } = stream.state.get();
    const wasSent = control.controlling && normalizeBrowserUrl(address) !== null;
    setIsExplained(wasSent && Boolean(notice));
    setHasFailed(!hasOpened);
    // Closes the on-screen keyboard of phones, so that the page has more room.
    if (hasOpened) field?.blur();
  }

  return (
    <form className="address-field" onSubmit={submit}>
      <input
        {...rest}
        className="text-input"
        type="text"
        inputMode="url"
        enterKeyHint="go"
        autoCapitalize="off"
        autoCorrect="off"
        autoComplete="off"
        spellCheck={false}
        placeholder={placeholder ?? t('Адрес страницы')}
        aria-label={t('Адрес страницы')}
        aria-invalid={hasFailed || undefined}
        aria-describedby={hasFailed && !isExplained ? errorId : undefined}
        value={typed ?? url}
        onFocus={(event) => {
          setTyped(url);
          event.target.select();
        }}
        onBlur={() => {
          setTyped(null);
          setHasFailed(false);
        }}
        onChange={(event) => {
          setTyped(event.target.value);
          setHasFailed(false);
        }}
      />
      {hasFailed && !isExplained && (
        <p id={errorId} className="field__error" role="alert">
          {errorText}
        </p>
      )}
    </form>
  );
}
