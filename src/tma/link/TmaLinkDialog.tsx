import { Check, Send, X } from 'lucide-react';
import { useEffect, useState } from 'react';
import { useTmaText } from '../phrases';
import { forgetLinkCode, takeLinkCode } from './linkCode';
import { linkTexts, useLink } from './useLink';
import '../../shell/kit/Button.css';
import './TmaLinkDialog.css';

/** Shows the dialog beside whatever the page shows, if its address or this tab holds a code. */
export function TmaLinkDialog({ href }: { href: string }) {
  const [linkCode, setLinkCode] = useState<string | null>(null);
  useEffect(() => setLinkCode(takeLinkCode(href)), [href]);
  const close = () => {
    forgetLinkCode();
    setLinkCode(null);
  };
  return linkCode && <LinkQuestion linkCode={linkCode} onClose={close} />;
}

interface LinkQuestionProps {
  linkCode: string;
  onClose: () => void;
}

/** Asks whether a Telegram belongs to the account of this page, which stays in use meanwhile. */
function LinkQuestion({ linkCode, onClose }: LinkQuestionProps) {
  const say = useTmaText();
  const { state, link } = useLink();
  const isOver = state === 'done' || state === 'expired';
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
          {say(state === 'done' ? 'Telegram привязан' : 'Привязать Telegram')}
        </h2>
        <p role="status">{say(linkTexts[state])}</p>
        <p>
          {say('Код')}: <code data-tma73-linkc-code="">{linkCode}</code>
        </p>
        <footer>
          {!isOver && (
            <button
              type="button"
              className="button button--primary"
              data-tma73-linkc-confirm=""
              disabled={state === 'busy'}
              aria-busy={state === 'busy'}
              onClick={() => link(linkCode)}
            >
              {say(state === 'busy' ? 'Привязываем…' : 'Привязать')}
            </button>
          )}
          <button
            type="button"
            className="button button--ghost"
            data-tma73-linkc-dismiss=""
            onClick={onClose}
          >
            {say(isOver ? 'Закрыть' : 'Не сейчас')}
          </button>
        </footer>
      </div>
      <button
        type="button"
        className="tma73-linkc__close"
        aria-label={say('Закрыть')}
        onClick={onClose}
      >
        <X aria-hidden />
      </button>
    </div>
  );
}
