import { useEffect, useState } from 'react';
import type { ChatMarkdownProps } from './ChatMarkdownSeq59';
import { chatMarkdownIfLoaded, loadChatMarkdown } from './loaders';
import { PlainParagraphs } from './PlainParagraphs';

/** The formatted text as soon as the parser is there, and until then its plain paragraphs. */
export function LazyChatMarkdown(props: ChatMarkdownProps) {
  const [ChatMarkdown, setChatMarkdown] = useState(() => chatMarkdownIfLoaded()?.ChatMarkdownSeq59);
  useEffect(() => {
    if (ChatMarkdown) return;
    let isMounted = true;
    loadChatMarkdown().then(
      (module) => isMounted && setChatMarkdown(() => module.ChatMarkdownSeq59),
      // The plain text stays; the next message tries again.
      () => undefined,
    );
    return () => {
      isMounted = false;
    };
  }, [ChatMarkdown]);
  return ChatMarkdown ? <ChatMarkdown {...props} /> : <PlainParagraphs text={props.text} />;
}
