/*
 * Shows the text of a message exactly as written, since React renders the string without
 * interpreting it, with buttons to copy and hide it. It keeps no state: both buttons only call
 * back, and the parent decides what happens.
 */
import { Check, Copy } from 'lucide-react';
import { useI18n } from '../../../../i18n/I18nProvider';
import { Button } from '../../../../shell/kit/Button';

interface RawMarkdownProps {
  messageId: string;
  text: string;
  /**
   * Set by the parent after copying; it switches both the icon and the label.
   */
  isCopied: boolean;
  onCopy: () => void;
  onClose: () => void;
}

/** The Markdown source of a message. */
export function RawMarkdown({ messageId, text, isCopied, onCopy, onClose }: RawMarkdownProps) {
  const { t } = useI18n();
  return (
    <div className="msg-r17c__raw" data-message-raw-r17c={messageId}>
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: a scrolling text must be reachable by keyboard */}
      <pre tabIndex={0}>{text}</pre>
      <div>
        <Button variant="ghost" size="sm" onClick={onCopy}>
          {isCopied ? <Check aria-hidden="true" /> : <Copy aria-hidden="true" />}
          {isCopied ? t('Скопировано ✓') : t('Скопировать Markdown')}
        </Button>
        <Button variant="ghost" size="sm" data-raw-close-r17c="" onClick={onClose}>
          {t('Скрыть исходный Markdown')}
        </Button>
      </div>
    </div>
  );
}
