/*
 * Offers a floating toolbar for text selected in the feed. The hook useSelectedText follows the
 * document's selection and keeps a snapshot of it in state; AskPill renders a Pill while there is
 * one. Asking hands the quote to the parent and clears the selection, while copying leaves the
 * selection alone and closes the toolbar after a short confirmation. Pill places itself after each
 * render, because its position depends on its own measured size.
 */
import { Check, Copy, MessageSquareQuote } from 'lucide-react';
import { type SyntheticEvent, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { createPortal } from 'react-dom';
import { writeClipboardText } from '../../../content/clipboard';
import { writeRichClipboardSeq59 } from '../../../content/markdown/copy/writeRichClipboard';
import { useI18n } from '../../../i18n/I18nProvider';
import { mediaMatches } from '../../../shell/device/probe';
import { CopyLabel } from '../../../shell/kit/CopyLabel';
import { placePill, readSelectedText, type SelectedText } from './selectedText';
import './AskPill.css';

/**
 * Text that the user has selected in the feed. The message id is missing if the text belongs to
 * no message.
 */
export interface QuotedText {
  text: string;
  messageId?: string;
  author?: string;
}

export interface AskPillProps {
  feedRef: { current: HTMLElement | null };
  onAsk: (quote: QuotedText) => void;
}

/** Prevents a click on the toolbar from clearing the selection. */
const keepSelection = (event: SyntheticEvent) => event.preventDefault();

/**
 * Tracks the selection inside the feed. Hiding only drops the snapshot and leaves the browser's
 * selection as it is, so the next selection change can bring the toolbar back.
 */
function useSelectedText(feedRef: AskPillProps['feedRef']) {
  const [selected, setSelected] = useState<SelectedText | null>(null);
  useEffect(() => {
    let frame = 0;
    const hide = () => setSelected(null);
    const update = () => {
      // Dragging fires many selection changes. Cancelling the pending frame means that the
      // selection is read once per frame, in its latest state.
      cancelAnimationFrame(frame);
      frame = requestAnimationFrame(() =>
        setSelected(readSelectedText(document.getSelection(), feedRef.current)),
      );
    };
    const hideOnEscape = ({ key }: KeyboardEvent) => {
      if (key === 'Escape') hide();
    };
    // Text may already be selected when this component loads.
    update();
    document.addEventListener('selectionchange', update);
    // Scroll events of elements do not bubble, so only the capture phase lets the document notice
    // a scrolling feed. Removing the listener needs the same flag. The toolbar hides because its
    // place was computed for the old scroll position.
    document.addEventListener('scroll', hide, true);
    document.addEventListener('keydown', hideOnEscape);
    window.addEventListener('resize', hide);
    return () => {
      cancelAnimationFrame(frame);
      document.removeEventListener('selectionchange', update);
      document.removeEventListener('scroll', hide, true);
      document.removeEventListener('keydown', hideOnEscape);
      window.removeEventListener('resize', hide);
    };
  }, [feedRef]);
  return { selected, hide: () => setSelected(null) };
}

/** A toolbar next to selected text of an answer, with buttons to ask about it and to copy it. */
export function AskPill({ feedRef, onAsk }: AskPillProps) {
  const { selected, hide } = useSelectedText(feedRef);
  if (!selected) return null;
  const handleAsk = () => {
    // The quote comes from the snapshot in state, so clearing the browser's selection afterwards
    // cannot empty it. Only these three fields are handed over; the HTML and the box stay here.
    const { text, messageId, author } = selected;
    onAsk({ text, messageId, author });
    document.getSelection()?.removeAllRanges();
    hide();
  };
  return <Pill selected={selected} onAsk={handleAsk} onClose={hide} />;
}

interface PillProps {
  selected: SelectedText;
  onAsk: () => void;
  onClose: () => void;
}

function Pill({ selected, onAsk, onClose }: PillProps) {
  const { t } = useI18n();
  const pill = useRef<HTMLDivElement>(null);
  // Holds the latest onClose for the timer below. The parent passes a new function on each render,
  // so as an effect dependency it would restart the countdown each time.
  const close = useRef(onClose);
  const [copiedText, setCopiedText] = useState<string | null>(null);
  // Compares texts instead of storing a flag. When another text gets selected, the confirmation
  // disappears by itself, and the cleanup of the effect below cancels the pending close.
  const isCopied = copiedText === selected.text;

  // Has no dependency list on purpose: the box and the toolbar's size can both change between
  // renders. As a layout effect it sets the position before the browser paints, so the toolbar
  // does not flash in a wrong place.
  useLayoutEffect(() => {
    close.current = onClose;
    if (!pill.current) return;
    const { innerWidth: width, innerHeight: height } = window;
    const size = pill.current.getBoundingClientRect();
    const isTouch = mediaMatches('(pointer: coarse)');
    const { left, top } = placePill(selected.box, size, { width, height }, isTouch);
    pill.current.style.left = `${left}px`;
    pill.current.style.top = `${top}px`;
  });

  useEffect(() => {
    if (!isCopied) return;
    // Leaves the confirmation visible for 900 ms before the toolbar closes.
    const timer = setTimeout(() => close.current(), 900);
    return () => clearTimeout(timer);
  }, [isCopied]);

  const copy = async () => {
    // Taken before the write starts. If the selection changes while the write runs, the old text
    // is stored as copied and no longer matches, so the new selection shows no check mark.
    const { html, text } = selected;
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
