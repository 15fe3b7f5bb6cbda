import { useEffect, useState } from 'react';
import type { ChatMarkdownProps } from './ChatMarkdownSeq59';
import { chatMarkdownIfLoaded, loadChatMarkdown } from './loaders';
import { PlainParagraphs } from './PlainParagraphs';

/** Renders formatted Markdown, or plain paragraphs until the parser has loaded. */
export function LazyChatMarkdown(props: ChatMarkdownProps) {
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
