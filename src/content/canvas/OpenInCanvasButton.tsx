/*
 * Draws a button that opens a piece of code in the canvas, or nothing where the context reports no
 * canvas. A click settles the code first and then passes it on with those optional details that
 * are set.
 */
import { type MouseEvent, useContext } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { CanvasAvailableContext, PageChatContext } from '../chatContexts';
import type { ArtifactKind } from './artifacts';
import { openCanvas } from './openCanvas';
import './OpenInCanvasButton.css';

interface OpenInCanvasButtonProps {
  kind: ArtifactKind;
  /** The code to open, or a function that returns it at the time of the click. */
  code: string | (() => string);
  title?: string | undefined;
  messageId?: string | undefined;
  compact?: boolean;
}

export function OpenInCanvasButton({
  kind,
  code,
  title,
  messageId,
  compact = false,
}: OpenInCanvasButtonProps) {
  const { t } = useI18n();
  const isCanvasAvailable = useContext(CanvasAvailableContext);
  const chat = useContext(PageChatContext);
  const name = t('Открыть в Canvas');
  const open = (event: MouseEvent) => {
    // Keeps the click from reaching handlers of the elements around the button.
    event.stopPropagation();
    const source = typeof code === 'function' ? code() : code;
    // Blank code opens nothing. The check trims a copy, so the canvas still gets the source with
    // its outer whitespace.
    if (!source.trim()) return;
    openCanvas({
      kind,
      code: source,
      ...(title && { title }),
      ...(messageId && { messageId }),
      ...(chat && { threadId: chat.threadId }),
    });
  };
  // Stands after the hooks, which React needs to run in the same order on every render.
  if (!isCanvasAvailable) return null;
  return (
    <button
      type="button"
      className={`canvas-open-seq70${compact ? ' canvas-open-seq70--compact' : ''}`}
      data-canvas-open-seq70={kind}
      title={name}
      aria-label={name}
      onClick={open}
    >
      {compact ? '↗' : t('Открыть в Canvas ↗')}
    </button>
  );
}
