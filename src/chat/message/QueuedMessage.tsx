/*
 * Draws one outbox item as a user message with its files, its state and the actions that state
 * allows. The item's status drives the label, the styling and the buttons. Retrying and cancelling
 * are left to the parent through callbacks that take the item's id; the only state held here is
 * whether the text was copied.
 */
import { Check, File } from 'lucide-react';
import { useState } from 'react';
import type { OutboxItem } from '../../composer';
import { writeClipboardText } from '../../content/clipboard';
import { MessageMarkdown } from '../../content/markdown/MessageMarkdown';
import { formatTimeOfDay } from '../../i18n/formatTime';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { CopyLabel } from '../../shell/kit/CopyLabel';
import { RowTime } from '../../shell/kit/Row';
import { Spinner } from '../../shell/kit/Spinner';
import './message.css';
import './QueuedMessage.css';

/**
 * The callbacks receive the item's numeric id, not its sendId.
 */
interface QueuedMessageProps {
  item: OutboxItem;
  onRetry: (id: number) => void;
  onCancel: (id: number) => void;
}

/**
 * Translation keys by status. Every status an item can have needs an entry here, since the lookup
 * has no fallback.
 */
const stateKeys = {
  sending: 'Отправляем…',
  failed: 'Не отправлено',
  queued: '🕒 В очереди',
};

/** A message in the outbox, which is sent when the engine is reachable. */
export function QueuedMessage({ item, onRetry, onCancel }: QueuedMessageProps) {
  const { t } = useI18n();
  const { id, status, text, attachments, lastError, createdAt } = item;
  // Used both as the accessible name of the article and as the visible badge, so the two agree.
  const state = t(stateKeys[status]);
  // Set from the result of the clipboard write, so the copied label depends on what that call
  // reports and not merely on the click.
  const [isCopied, setIsCopied] = useState(false);
  // An item being sent has no buttons, so it can be neither retried nor cancelled from here.
  // Queued and failed items offer both, and a failed one with text adds a copy button. The error
  // appears only for a failed item, so a lastError on a queued item stays hidden.
  return (
    <article className={`message message--user message--queued is-${status}`} aria-label={state}>
      <div className="message-content">
        <span className="message-author">{t('r20a.you_label')}</span>
        {text && <MessageMarkdown text={text} />}
        {attachments.length > 0 && (
          <ul className="queued-files">
            {attachments.map((file) => (
              <li key={file.uploadId}>
                <File aria-hidden="true" />
                {file.name}
                {file.uploaded && <Check role="img" aria-label={t('Файл загружен')} />}
              </li>
            ))}
          </ul>
        )}
        <div className="queued-meta">
          <span className={`queued-badge queued-badge--${status}`} role="status">
            {status === 'sending' && <Spinner />}
            {state}
          </span>
          {status !== 'sending' && (
            <>
              <Button
                variant="ghost"
                size="sm"
                aria-label={t('Повторить отправку сообщения')}
                onClick={() => onRetry(id)}
              >
                {t('Повторить')}
              </Button>
              {status === 'failed' && text && (
                <Button
                  variant="ghost"
                  size="sm"
                  onClick={async () => setIsCopied(await writeClipboardText(text))}
                >
                  <CopyLabel isCopied={isCopied}>{t('Скопировать')}</CopyLabel>
                </Button>
              )}
              <Button
                variant="ghost"
                size="sm"
                aria-label={t('Отменить сообщение в очереди')}
                onClick={() => onCancel(id)}
              >
                {t('Отменить')}
              </Button>
            </>
          )}
        </div>
        {status === 'failed' && lastError && (
          <p className="queued-error" role="alert">
            {lastError}
          </p>
        )}
        <RowTime at={createdAt} format={formatTimeOfDay} />
      </div>
    </article>
  );
}
