import { Check, Copy, MessageSquareQuote } from 'lucide-react';
import { type SyntheticEvent, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { createPortal } from 'react-dom';
import { writeClipboardText } from '../../../content/clipboard';
import { writeRichClipboardSeq59 } from '../../../content/markdown/copy/writeRichClipboard';
import { useI18n } from '../../../i18n/I18nProvider';
import { mediaMatches } from '../../../shell/device/probe';
import { CopyLabel } from '../../../shell/kit/CopyLabel';
import { type MarkedText, readMarkedText } from './ask/markedText';
import { placePill } from './ask/placePill';
import './ask/askPill.css';

/** What the user marked in the feed; without an id it belongs to no message. */
export interface AskedText {
  text: string;
  messageId?: string;
  author?: string;
}

export interface AskPillProps {
  feedRef: { current: HTMLElement | null };
  onAsk: (asked: AskedText) => void;
}

/** A press on the pill would take the selection away before it is used. */
const keepSelection = (event: SyntheticEvent) => event.preventDefault();

function useMarkedText(feedRef: AskPillProps['feedRef']) {
  const [marked, setMarked] = useState<MarkedText | null>(null);
  useEffect(() => {
    let frame = 0;
    const hide = () => setMarked(null);
    const look = () => {
      cancelAnimationFrame(frame);
      frame = requestAnimationFrame(() =>
        setMarked(readMarkedText(document.getSelection(), feedRef.current)),
      );
    };
    const hideOnEscape = ({ key }: KeyboardEvent) => {
      if (key === 'Escape') hide();
    };
    // Something may be marked before this has loaded.
    look();
    document.addEventListener('selectionchange', look);
    document.addEventListener('scroll', hide, true);
    document.addEventListener('keydown', hideOnEscape);
    window.addEventListener('resize', hide);
    return () => {
      cancelAnimationFrame(frame);
      document.removeEventListener('selectionchange', look);
      document.removeEventListener('scroll', hide, true);
      document.removeEventListener('keydown', hideOnEscape);
      window.removeEventListener('resize', hide);
    };
  }, [feedRef]);
  return { marked, hide: () => setMarked(null) };
}

/** Stands beside a marked piece of an answer and offers what can be done with it. */
export function AskPill({ feedRef, onAsk }: AskPillProps) {
  const { marked, hide } = useMarkedText(feedRef);
  if (!marked) return null;
  const ask = () => {
    const { text, messageId, author } = marked;
    onAsk({ text, messageId, author });
    document.getSelection()?.removeAllRanges();
    hide();
  };
  return <Pill marked={marked} onAsk={ask} onClose={hide} />;
}

interface PillProps {
  marked: MarkedText;
  onAsk: () => void;
  onClose: () => void;
}

function Pill({ marked, onAsk, onClose }: PillProps) {
  const { t } = useI18n();
  const pill = useRef<HTMLDivElement>(null);
  const close = useRef(onClose);
  const [copiedText, setCopiedText] = useState<string | null>(null);
  const isCopied = copiedText === marked.text;

  useLayoutEffect(() => {
    close.current = onClose;
    if (!pill.current) return;
    const { innerWidth: width, innerHeight: height } = window;
    const size = pill.current.getBoundingClientRect();
    const isTouch = mediaMatches('(pointer: coarse)');
    const { left, top } = placePill(marked.box, size, { width, height }, isTouch);
    pill.current.style.left = `${left}px`;
    pill.current.style.top = `${top}px`;
  });

  useEffect(() => {
    if (!isCopied) return;
    const timer = setTimeout(() => close.current(), 900);
    return () => clearTimeout(timer);
  }, [isCopied]);

  const copy = async () => {
    const { html, text } = marked;
    if (await writeRichClipboardSeq59({ html, plain: text }, writeClipboardText)) {
      setCopiedText(text);
    }
  };
  return createPortal(
    <div
      ref={pill}
      role="toolbar"
      className="ask-pill-seq59"
      aria-label={t('Спросить об этом')}
      data-ask-pill-seq59=""
      onPointerDown={keepSelection}
      onMouseDown={keepSelection}
    >
      <button type="button" data-ask-seq59="" onClick={onAsk}>
        <MessageSquareQuote aria-hidden="true" />
        {t('Спросить об этом')}
      </button>
      <button type="button" data-ask-copy-seq59={isCopied ? 'done' : 'idle'} onClick={copy}>
        {isCopied ? <Check aria-hidden="true" /> : <Copy aria-hidden="true" />}
        <CopyLabel isCopied={isCopied}>{t('Копировать')}</CopyLabel>
      </button>
    </div>,
    document.body,
  );
}
