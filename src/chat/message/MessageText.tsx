/*
 * Picks the text of a row from one of three sources, renders it as markdown and adds extras around
 * it. A saved message comes first, then a stopped partial, then the live draft found by its key.
 * Only the draft shows a caret. Thumbnails need a saved message and sources need a bot message, so
 * neither appears while text is still arriving.
 */
import { Suspense, useMemo } from 'react';
import { MessageMarkdown } from '../../content/markdown/MessageMarkdown';
import { getErrorWords } from '../../engine/records/errorWords';
import type { Message } from '../../engine/records/types';
import { isAuthNotice } from '../../i18n/botText';
import { useI18n } from '../../i18n/I18nProvider';
import type { StoppedPartial } from '../../shell/engineState/types';
import { useStore } from '../../shell/kit/useStore';
import { useChat } from '../ChatParts';
import { FileChip } from '../media/FileChip';
import { getDisplayText } from './displayText';
import { AnswerSources, FileThumbs, ModelNotConnectedNote } from './lazyMessageParts';

interface MessageTextProps {
  message?: Message;
  partial?: StoppedPartial;
  draftKey?: string;
}

/**
 * A cheap test that avoids mounting the sources component for texts without a web link.
 */
const mayHaveSources = (text: string) => /https?:\/\//.test(text);
/**
 * Matches loosely on purpose of speed: "photo.PNG" passes by its ending and "[plan](plan.pdf)" by
 * its link syntax, but a bare "plan.pdf" does not.
 */
const mayHaveFiles = (text: string) => /\]\(|file:|\.(png|jpe?g|webp|gif)\b/i.test(text);

/**
 * The text of a message or of an answer that is being written. Both use this component, so that
 * the text does not render from scratch when the answer is finished.
 */
export function MessageText({ message, partial, draftKey }: MessageTextProps) {
  const { t } = useI18n();
  const { engine } = useChat();
  const threadId = useStore(engine, (state) => state.selection?.threadId) ?? '';
  // Saved and stopped rows select undefined, so arriving stream text does not change the value
  // they select.
  const draft = useStore(engine, (state) =>
    message || partial ? undefined : state.selectedStream.find(({ key }) => key === draftKey),
  );
  // Memoized so that the markdown and thumbnails get the same object until the message, thread or
  // engine changes. It is undefined for drafts and stopped answers.
  const files = useMemo(
    () =>
      message && {
        threadId,
        messageId: message.id,
        client: engine.api,
        attachments: message.attachments ?? [],
      },
    [message, threadId, engine],
  );

  const text = message ? getDisplayText(message) : ((partial ?? draft)?.text ?? '');
  const isStreaming = !message && !partial;
  // Must stay below the hooks, which have to run on every render. A draft without text yet shows
  // nothing, not even the caret.
  if (!text) return null;
  const isBot = message?.role === 'bot';
  if (message && isAuthNotice(getErrorWords(message))) {
    return (
      <Suspense fallback={null}>
        <ModelNotConnectedNote />
      </Suspense>
    );
  }
  return (
    <>
      <MessageMarkdown
        text={text}
        fileCtxSeq55={files}
        FileChip={FileChip}
        streamingSeq58={isStreaming}
        hasPages={message?.role !== 'user'}
      />
      {isStreaming && (
        <span className="stream-caret" role="img" aria-label={t('Ответ продолжается')} />
      )}
      <Suspense fallback={null}>
        {files && mayHaveFiles(text) && <FileThumbs context={files} text={text} />}
        {isBot && mayHaveSources(text) && <AnswerSources text={text} />}
      </Suspense>
    </>
  );
}
