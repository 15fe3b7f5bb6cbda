/*
 * Draws marks over a picture by following one pointer at a time. The stroke in progress is local
 * state, while the finished marks come in as `shapes` and grow through onDrawn. Any change to
 * either clears the canvas and paints the picture, the marks and the stroke again, in this order,
 * so later marks cover earlier ones.
 */
import {
  type PointerEvent,
  type RefObject,
  useEffect,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { surfaceSize } from './encodePicture';
import { drawShape, extendShape, type MarkupTool, markScale, type Shape } from './shapes';

/**
 * The parent owns `surface` and can read the painted pixels through it. It also owns `shapes`,
 * which this component does not change.
 */
interface MarkupStageProps {
  surface: RefObject<HTMLCanvasElement | null>;
  picture: HTMLImageElement;
  shapes: Shape[];
  tool: MarkupTool;
  color: string;
  onDrawn: (shape: Shape) => void;
}

/** The picture with its marks, and the one that is being drawn. */
export function MarkupStage({ surface, picture, shapes, tool, color, onDrawn }: MarkupStageProps) {
  const { t } = useI18n();
  const [draft, setDraft] = useState<Shape | null>(null);
  /** A second finger draws nothing. */
  const pointer = useRef<number | null>(null);
  // The marks are stored in pixels of this size, not of the size on the screen, so they stay in
  // place when the layout changes.
  const { width, height } = useMemo(
    () => surfaceSize({ width: picture.naturalWidth, height: picture.naturalHeight }),
    [picture],
  );

  // Runs before the browser paints, so a canvas that was cleared by a new width or height is not
  // seen empty.
  useLayoutEffect(() => {
    const context = surface.current?.getContext('2d');
    if (!context) return;
    context.clearRect(0, 0, width, height);
    context.drawImage(picture, 0, 0, width, height);
    for (const shape of shapes) drawShape(context, shape, markScale(width));
    if (draft) drawShape(context, draft, markScale(width));
  }, [surface, picture, width, height, shapes, draft]);

  // Else the browser takes a quick stroke for a swipe, and swallows the next tap on a button.
  useEffect(() => {
    const canvas = surface.current;
    const keepStroke = (event: TouchEvent) => event.preventDefault();
    canvas?.addEventListener('touchstart', keepStroke, { passive: false });
    return () => canvas?.removeEventListener('touchstart', keepStroke);
  }, [surface]);

  // Scales each axis by the ratio of canvas size to shown size. With a height of 900 shown as 300,
  // a press 50 below the top gives y = 150.
  function pointAt({ currentTarget, clientX, clientY }: PointerEvent) {
    const shown = currentTarget.getBoundingClientRect();
    return {
      x: ((clientX - shown.left) / shown.width) * width,
      y: ((clientY - shown.top) / shown.height) * height,
    };
  }

  // Also ends a stroke that the browser cancels, and keeps what was drawn until then.
  function finish(event: PointerEvent) {
    if (event.pointerId !== pointer.current) return;
    // Frees the canvas for the next pointer, even if the stroke is dropped for having a single
    // point.
    pointer.current = null;
    if (draft && draft.points.length > 1) onDrawn(draft);
    setDraft(null);
  }

  return (
    <canvas
      ref={surface}
      width={width}
      height={height}
      role="img"
      aria-label={t('Рисуйте поверх картинки')}
      data-shapes-seq69={shapes.length}
      onPointerDown={(event) => {
        // Ignores a further finger during a stroke, and mouse buttons other than the main one.
        if (pointer.current !== null || event.button !== 0) return;
        pointer.current = event.pointerId;
        event.currentTarget.setPointerCapture(event.pointerId);
        setDraft({ tool, color, points: [pointAt(event)] });
      }}
      onPointerMove={(event) => {
        // A mouse that moves without a pressed button ends here too, because no pointer is active.
        if (event.pointerId !== pointer.current) return;
        const point = pointAt(event);
        // The updater gets the latest draft, so several moves before the next render all add to
        // it. Without a draft, it stays null.
        setDraft((shape) => shape && extendShape(shape, point));
      }}
      onPointerUp={finish}
      onPointerCancel={finish}
    />
  );
}
