import { useEffect, useMemo, useState } from 'react';
import { defaultGreetingText, replaceAttachmentTags } from '../../i18n/botText';
import { useI18n } from '../../i18n/I18nProvider';
import type { ChatMarkdownProps } from './ChatMarkdownSeq59';
import type { FileChipComponent, FileLinkContext } from './fileContext';
import { chatMarkdownIfLoaded, loadChatMarkdown } from './loaders';
import { PlainParagraphs } from './PlainParagraphs';
import './MessageMarkdown.css';

/** Renders formatted Markdown, or plain paragraphs until the parser has loaded. */
function LazyChatMarkdown(props: ChatMarkdownProps) {
  const [ChatMarkdown, setChatMarkdown] = useState(() => chatMarkdownIfLoaded()?.ChatMarkdownSeq59);
  useEffect(() => {
    if (ChatMarkdown) return;
    let isMounted = true;
    loadChatMarkdown().then(
      (module) => isMounted && setChatMarkdown(() => module.ChatMarkdownSeq59),
      // If loading fails, the text stays plain. The next message tries again.
      () => undefined,
    );
    return () => {
      isMounted = false;
    };
  }, [ChatMarkdown]);
  return ChatMarkdown ? <ChatMarkdown {...props} /> : <PlainParagraphs text={props.text} />;
}

export interface MessageMarkdownProps {
  text: string;
  /** If this and `FileChip` are set, links to local files are rendered as file chips. */
  fileCtxSeq55?: FileLinkContext | undefined;
  /**
   * Renders a link to a local file. Pass the same component each time, because a new one remounts
   * all chips.
   */
  FileChip?: FileChipComponent | undefined;
  /** Whether the message is still being streamed. */
  streamingSeq58?: boolean;
  /** Whether HTML pages in the message are rendered as pages instead of code. */
  hasPages?: boolean;
}

/**
 * Renders the text of one message. Use the same key for the streamed draft and the final answer,
 * so that their blocks are not remounted.
 */
export function MessageMarkdown({
  text,
  fileCtxSeq55,
  FileChip,
  streamingSeq58 = false,
  hasPages,
}: MessageMarkdownProps) {
  const { t } = useI18n();
  const shown = text === defaultGreetingText ? t(text) : text;
  const textWithFileNames = useMemo(() => replaceAttachmentTags(shown), [shown]);
  return (
    <div
      className="message-text message-md-seq58 chat-md-seq59"
      data-message-md-seq58
      data-streaming={streamingSeq58 || undefined}
    >
      <LazyChatMarkdown
        text={textWithFileNames}
        streaming={streamingSeq58}
        file={fileCtxSeq55}
        FileChip={FileChip}
        hasPages={hasPages}
      />
    </div>
  );
}
