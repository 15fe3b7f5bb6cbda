/*
 * Renders a button that copies the display text of a message and shows a check mark once the copy
 * has succeeded. It renders nothing for a message without display text.
 */
import { Check, Copy } from 'lucide-react';
import type { Message } from '../../../engine/records/types';
import { useI18n } from '../../../i18n/I18nProvider';
import { preventFocusLoss } from '../../../shell/kit/preventFocusLoss';
import { useTransientValue } from '../../../shell/kit/useTransientValue';
import { getDisplayText } from '../../message/displayText';
import { copyMessageMarkdown } from './copyMessageMarkdown';

export interface CopyMessageButtonProps {
  message: Message;
}

export function CopyMessageButton({ message }: CopyMessageButtonProps) {
  const { t } = useI18n();
  // Called before the early return below, so that the order of hooks stays the same when a message
  // gets its text later. The 1500 is passed in milliseconds.
  const [copied, showCopied] = useTransientValue<'copy'>(1500);
  const text = getDisplayText(message);
  if (!text) return null;
  const copy = async () => {
    // A copy that reports failure leaves the button in its idle state.
    if (await copyMessageMarkdown(text)) showCopied('copy');
  };
  // The tooltip keeps this label, while the accessible name switches to the confirmation after
  // copying.
  const label = t('Скопировать сообщение');
  return (
    <button
      type="button"
      className="msg-r17c__btn"
      data-copy-message-r17c={copied ? 'done' : 'idle'}
      aria-label={copied ? t('Скопировано ✓') : label}
      title={label}
      onMouseDown={preventFocusLoss}
      onClick={copy}
    >
      {copied ? <Check aria-hidden="true" /> : <Copy aria-hidden="true" />}
    </button>
  );
}
