/*
 * Turns a link code found by `readLinkCode` into a dialog that links the account after a
 * confirmation. The code stays in the state for as long as the dialog is open. On mounting, the
 * dialog already looks up whose code it is, so the name can be visible before the button is
 * pressed. The button then sends the code for linking, and closing the dialog forgets it.
 */
import { Check, Send, X } from 'lucide-react';
import { useEffect, useState } from 'react';
import { useTmaText } from '../useTmaText';
import { LinkedAccount } from './LinkedAccount';
import { clearLinkCode, readLinkCode } from './linkCode';
import { linkTexts, useTelegramLink } from './useTelegramLink';
import '../../shell/kit/Button.css';
import './TmaLinkDialog.css';

/** Opens the link dialog if the address or the tab storage contains a link code. */
export function TmaLinkDialog({ href }: { href: string }) {
  const [linkCode, setLinkCode] = useState<string | null>(null);
  // Reading the code changes the address and the storage, so it happens in an effect and not while
  // rendering. If `href` contains the code, a repeated run finds it again, although the window's
  // address no longer has it.
  useEffect(() => setLinkCode(readLinkCode(href)), [href]);
  const close = () => {
    // Otherwise a reload within the lifetime of the stored code would open the dialog again.
    clearLinkCode();
    setLinkCode(null);
  };
  return linkCode && <LinkConfirmation linkCode={linkCode} onClose={close} />;
}

interface LinkConfirmationProps {
  linkCode: string;
  onClose: () => void;
}

/**
 * Asks whether to link a Telegram account to the current account. The dialog is not modal, so the
 * page stays usable.
 */
function LinkConfirmation({ linkCode, onClose }: LinkConfirmationProps) {
  const getText = useTmaText();
  const { state, account, identify, confirm } = useTelegramLink(linkCode);
  // The result is dropped, so a failed lookup leaves the state at `idle` and shows no error.
  // `confirm` then repeats the lookup, because no account is known.
  useEffect(() => void identify(), [identify]);
  // An expired code needs a new one, so the confirm button goes away. After `signin`,
  // `unconfirmed` or `error` it stays, and the same code can be sent again.
  const isFinished = state === 'done' || state === 'expired';
  const Icon = state === 'done' ? Check : Send;
  return (
    <div
      className="tma73-linkc"
      role="dialog"
      aria-modal="false"
      aria-labelledby="tma73-linkc-title"
      data-tma73-linkc={state}
      data-tma73-linkc-root=""
    >
      <span className="tma73-linkc__icon">
        <Icon aria-hidden />
      </span>
      <div className="tma73-linkc__text">
        <h2 id="tma73-linkc-title">
          {getText(state === 'done' ? 'Telegram привязан' : 'Привязать Telegram')}
        </h2>
        <div role="status">
          <p>{getText(linkTexts[state])}</p>
          {account && <LinkedAccount account={account} />}
        </div>
        <p>
          {getText('Код')}: <code data-tma73-linkc-code="">{linkCode}</code>
        </p>
        <footer>
          {!isFinished && (
            <button
              type="button"
              className="button button--primary"
              data-tma73-linkc-confirm=""
              disabled={state === 'busy'}
              aria-busy={state === 'busy'}
              // The second click of a double click would confirm a name that nobody has read.
              onClick={({ detail }) => detail < 2 && confirm()}
            >
              {getText(state === 'busy' ? 'Привязываем…' : 'Привязать')}
            </button>
          )}
          <button
            type="button"
            className="button button--ghost"
            data-tma73-linkc-dismiss=""
            onClick={onClose}
          >
            {getText(isFinished ? 'Закрыть' : 'Не сейчас')}
          </button>
        </footer>
      </div>
      <button
        type="button"
        className="tma73-linkc__close"
        aria-label={getText('Закрыть')}
        onClick={onClose}
      >
        <X aria-hidden />
      </button>
    </div>
  );
}
