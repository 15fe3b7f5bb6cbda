import { type FormEvent, useId, useState } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { useStore } from '../../shell/kit/useStore';
import { normalizeBrowserUrl } from './addresses';
import type { BrowserStream } from './useBrowserStream';
import './AddressField.css';

interface AddressFieldProps {
  stream: BrowserStream;
  /** Resolves to whether the address was opened. */
  onGo: (typed: string) => Promise<boolean>;
  /** Why it was not, unless the engine says why. */
  failure: string;
  placeholder?: string;
  disabled?: boolean;
  readOnly?: boolean;
}

/** Says which page is shown, and leads to another. */
export function AddressField({ stream, onGo, failure, placeholder, ...rest }: AddressFieldProps) {
  const { t } = useI18n();
  const errorId = useId();
  const url = useStore(stream.state, (state) => state.url);
  /** What is being typed; the page's own address while nobody types. */
  const [typed, setTyped] = useState<string | null>(null);
  const [hasFailed, setHasFailed] = useState(false);
  const [isExplained, setIsExplained] = useState(false);

  async function submit(event: FormEvent<HTMLFormElement>): Promise<void> {
    event.preventDefault();
    const field = event.currentTarget.querySelector('input');
    const address = typed ?? url;
    const hasOpened = await onGo(address);
    const { notice, control } = stream.state.get();
    const wasAsked = control.controlling && normalizeBrowserUrl(address) !== null;
    setIsExplained(wasAsked && Boolean(notice));
    setHasFailed(!hasOpened);
    // On a phone this puts the keyboard away, and the page has room again.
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
          {failure}
        </p>
      )}
    </form>
  );
}
