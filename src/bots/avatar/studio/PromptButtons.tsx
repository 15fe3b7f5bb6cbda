/*
 * Offers a prompt through two buttons that share one copying step: both write it to the clipboard,
 * and the primary one then also emits it as a page event and calls the leave callback.
 */
import { useState } from 'react';
import { writeClipboardText } from '../../../content/clipboard';
import { emitPageEvent } from '../../../engine/pageEvents';
import { useI18n } from '../../../i18n/I18nProvider';
import { Button } from '../../../shell/kit/Button';

interface PromptButtonsProps {
  prompt: string;
  sendLabel: string;
  sendAttribute: `data-${string}`;
  copyAttribute: `data-${string}`;
  onLeaveForChat: (() => void) | undefined;
}

/** Inserts a prompt into the bot's chat, where the user sends it, or copies the prompt. */
export function PromptButtons({
  prompt,
  sendLabel,
  sendAttribute,
  copyAttribute,
  onLeaveForChat,
}: PromptButtonsProps) {
  const { t } = useI18n();
  const [isCopied, setCopied] = useState(false);
  const copy = async () => setCopied(await writeClipboardText(prompt));
  // The copy is awaited first, so the clipboard is written before the callback can close this
  // view. A copy that resolves to false does not stop the sending; it only affects the label.
  const send = async () => {
    await copy();
    emitPageEvent('tolva:suggest-prompt', prompt);
    onLeaveForChat?.();
  };
  return (
    <div className="r18-studio__buttons">
      <Button variant="primary" onClick={send} {...{ [sendAttribute]: '' }}>
        <span aria-hidden="true">✨</span>
        {sendLabel}
      </Button>
      <Button variant="ghost" onClick={copy} {...{ [copyAttribute]: '' }}>
        {t(isCopied ? 'Скопировано' : 'Скопировать промпт')}
      </Button>
    </div>
  );
}
