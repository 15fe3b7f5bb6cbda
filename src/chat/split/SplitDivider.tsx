/*
 * Lets the user move the border between the two chats with the pointer or the arrow keys. The
 * component holds only the starting point of a drag; the ratio itself belongs to the parent, which
 * must pass each value from `onRatio` back as `ratio`. A drag reports many ratios and settles
 * once, while a key press settles at once.
 */
import { type PointerEvent, useRef } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { clampSplitRatio } from './stageLayout';

const KEY_STEP = 0.04;
/**
 * From 0.5, one press of the right arrow asks for 0.54, before clamping.
 */
const stepByKey: Record<string, number> = { ArrowLeft: -KEY_STEP, ArrowRight: KEY_STEP };

interface SplitDividerProps {
  ratio: number;
  stageWidth: number;
  onRatio: (ratio: number) => void;
  /** The user has released the divider or moved it with a key. */
  onSettle: (ratio: number) => void;
  onDragging: (isDragging: boolean) => void;
}

/** Divides the width between the two chats. */
export function SplitDivider(props: SplitDividerProps) {
  const { ratio, stageWidth, onRatio, onSettle, onDragging } = props;
  const { t } = useI18n();
  const start = useRef<{ x: number; ratio: number } | null>(null);

  const end = () => {
    if (!start.current) return;
    start.current = null;
    onDragging(false);
    // Settles on the ratio last passed in by the parent.
    onSettle(ratio);
  };
  const move = ({ clientX }: PointerEvent) => {
    if (!start.current) return;
    // Measured from the press and not from the previous move, so clamping adds up no error.
    // Pressed at x 600 with ratio 0.5 on a stage of 1000, a pointer at 700 gives 0.6.
    const moved = (clientX - start.current.x) / stageWidth;
    onRatio(clampSplitRatio(start.current.ratio + moved, stageWidth));
  };
  return (
    // biome-ignore lint/a11y/useSemanticElements: an `hr` is not interactive, and this divider can be moved
    <div
      className="split-divider-seq70"
      role="separator"
      tabIndex={0}
      aria-orientation="vertical"
      aria-label={t('Изменить ширину колонок')}
      aria-valuenow={Math.round(ratio * 100)}
      data-split-divider-seq70=""
      onPointerDown={(event) => {
        start.current = { x: event.clientX, ratio };
        // Capture keeps the move and release events coming here when the pointer leaves the narrow
        // divider. The optional call allows for environments without this method.
        event.currentTarget.setPointerCapture?.(event.pointerId);
        onDragging(true);
      }}
      onPointerMove={move}
      onPointerUp={end}
      onPointerCancel={end}
      onKeyDown={(event) => {
        const step = stepByKey[event.key];
        // Other keys, such as Tab, keep their normal effect.
        if (!step) return;
        event.preventDefault();
        onSettle(clampSplitRatio(ratio + step, stageWidth));
      }}
    />
  );
}
