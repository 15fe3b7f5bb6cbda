import { useState } from 'react';
import { writeClipboardText } from '../../../content/clipboard';
import { emitPageEvent } from '../../../engine/pageEvents';
import { useI18n } from '../../../i18n/I18nProvider';
import { Button } from '../../../shell/kit/Button';

interface PromptButtonsProps {
  prompt: string;
  sendLabel: string;
  sendMark: `data-${string}`;
  copyMark: `data-${string}`;
  onLeaveForChat: (() => void) | undefined;
}

/** Takes a prompt to the bot's chat, where the user sends it, or only copies it. */
export function PromptButtons({
  prompt,
  sendLabel,
  sendMark,
  copyMark,
  onLeaveForChat,
}: PromptButtonsProps) {
  const { t } = useI18n();
  const [isCopied, setCopied] = useState(false);
  const copy = async () => setCopied(await writeClipboardText(prompt));
  const send = async () => {
    await copy();
    emitPageEvent('tolva:suggest-prompt', prompt);
    onLeaveForChat?.();
  };
  return (
    <div className="r18-studio__buttons">
      <Button variant="primary" onClick={send} {...{ [sendMark]: '' }}>
        <span aria-hidden="true">✨</span>
        {sendLabel}
      </Button>
      <Button variant="ghost" onClick={copy} {...{ [copyMark]: '' }}>
        {t(isCopied ? 'Скопировано' : 'Скопировать промпт')}
      </Button>
    </div>
  );
}
