import { useMemo } from 'react';
import { defaultGreetingText, replaceAttachmentTags } from '../../i18n/botText';
import { useI18n } from '../../i18n/I18nProvider';
import type { FileChipComponent, FileLinkContext } from './fileContext';
import { LazyChatMarkdown } from './LazyChatMarkdown';
import './MessageMarkdown.css';

export interface MessageMarkdownProps {
  text: string;
  /** Given together with `FileChip`, links to files of the computer become chips. */
  fileCtxSeq55?: FileLinkContext | undefined;
  /** How a link to a file is drawn; keep it the same component from one drawing to the next. */
  FileChip?: FileChipComponent | undefined;
  /** Whether the text is still growing. */
  streamingSeq58?: boolean;
  /** Whether the pages that a bot wrote stand in the text as pages. */
  hasPages?: boolean;
}

/** The body of one message. Give draft and final answer the same key, and its blocks stay. */
export function MessageMarkdown({
  text,
  fileCtxSeq55,
  FileChip,
  streamingSeq58 = false,
  hasPages,
}: MessageMarkdownProps) {
  const { t } = useI18n();
  const shown = text === defaultGreetingText ? t(text) : text;
  const readable = useMemo(() => replaceAttachmentTags(shown), [shown]);
  return (
    <div
      className="message-text message-md-seq58 chat-md-seq59"
      data-message-md-seq58
      data-streaming={streamingSeq58 || undefined}
    >
      <LazyChatMarkdown
        text={readable}
        streaming={streamingSeq58}
        file={fileCtxSeq55}
        FileChip={FileChip}
        hasPages={hasPages}
      />
    </div>
  );
}
