/*
 * Turns pointer drags and arrow keys into new panel widths. The width itself belongs to the
 * caller: `onResize` proposes a value, and `onResizeEnd` tells when a drag or a key step is
 * complete.
 */
import { type KeyboardEvent, type PointerEvent, useRef } from 'react';
import { useI18n } from '../../../i18n/I18nProvider';

interface ResizeHandleProps {
  width: number;
  onResize: (newWidth: number) => void;
  onResizeEnd: (() => void) | undefined;
  onDragging: (isDragging: boolean) => void;
}

/**
 * The signs follow the drag direction: the left arrow widens the panel by 32 and the right arrow
 * narrows it by 32.
 */
const keySteps: Partial<Record<string, number>> = { ArrowLeft: 32, ArrowRight: -32 };

/** The handle between the chat and the panel. Dragging it to the left widens the panel. */
export function ResizeHandle({ width, onResize, onResizeEnd, onDragging }: ResizeHandleProps) {
  const { t } = useI18n();
  // Null means that no drag is under way, so mere hovering does not resize.
  const start = useRef<{ x: number; width: number } | null>(null);

  function startDrag(event: PointerEvent<HTMLElement>) {
    start.current = { x: event.clientX, width };
    // Keeps the pointer events coming to the handle when the pointer leaves it.
    event.currentTarget.setPointerCapture?.(event.pointerId);
    onDragging(true);
  }
  function endDrag() {
    // Makes a second end event harmless, so `onResizeEnd` runs once per drag.
    if (!start.current) return;
    start.current = null;
    onDragging(false);
    onResizeEnd?.();
  }
  function resizeByKey(event: KeyboardEvent) {
    const step = keySteps[event.key];
    if (!step) return;
    event.preventDefault();
    onResize(width + step);
    onResizeEnd?.();
  }

  // Each move is measured from the start of the drag, so rounding or limits do not add up. With a
  // start at x 900 and width 500, moving to 860 gives 500 + 900 - 860 = 540.
  return (
    // biome-ignore lint/a11y/useSemanticElements: an `hr` is not interactive, and this handle can be moved
    <div
      className="canvas-seq70__handle"
      data-canvas-handle-seq70=""
      role="separator"
      aria-orientation="vertical"
      aria-label={t('Изменить ширину панели')}
      aria-valuenow={Math.round(width)}
      tabIndex={0}
      onPointerDown={startDrag}
      onPointerMove={({ clientX }) =>
        start.current && onResize(start.current.width + start.current.x - clientX)
      }
      onPointerUp={endDrag}
      onPointerCancel={endDrag}
      onKeyDown={resizeByKey}
    />
  );
}
