/*
 * Paints a picture with its shapes on a canvas and turns the strokes of one pointer into new
 * shapes. A press starts a draft, moves extend it, and the release passes it to onDrawn. Each
 * change of the draft or the shapes repaints everything in canvas pixels, whatever size the canvas
 * has on the screen.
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
import { getCanvasSize } from './encodeImage';
import { drawShape, extendShape, getStrokeScale, type MarkupTool, type Shape } from './shapes';

interface MarkupCanvasProps {
  canvasRef: RefObject<HTMLCanvasElement | null>;
  picture: HTMLImageElement;
  shapes: Shape[];
  tool: MarkupTool;
  color: string;
  onDrawn: (shape: Shape) => void;
}

/**
 * Holds only the unfinished stroke. The caller must add the shape from onDrawn to `shapes`, or it
 * disappears on release.
 */
export function MarkupCanvas({
  canvasRef,
  picture,
  shapes,
  tool,
  color,
  onDrawn,
}: MarkupCanvasProps) {
  const { t } = useI18n();
  const [draft, setDraft] = useState<Shape | null>(null);
  /** The id of the pointer that draws. Other fingers are ignored. */
  const activePointer = useRef<number | null>(null);
  const { width, height } = useMemo(
    () => getCanvasSize({ width: picture.naturalWidth, height: picture.naturalHeight }),
    [picture],
  );

  // Setting the size of a canvas clears it. A layout effect repaints before the browser shows the
  // empty canvas.
  useLayoutEffect(() => {
    const context = canvasRef.current?.getContext('2d');
    if (!context) return;
    // Transparent parts of the picture would otherwise still show earlier strokes, such as one
    // that was undone.
    context.clearRect(0, 0, width, height);
    context.drawImage(picture, 0, 0, width, height);
    for (const shape of shapes) drawShape(context, shape, getStrokeScale(width));
    if (draft) drawShape(context, draft, getStrokeScale(width));
  }, [canvasRef, picture, width, height, shapes, draft]);

  // Prevents the browser from taking a quick stroke for a swipe. It would then ignore the next
  // tap on a button.
  useEffect(() => {
    // The listener is added by hand because React registers touchstart as passive, where
    // preventDefault has no effect.
    const canvas = canvasRef.current;
    const preventSwipe = (event: TouchEvent) => event.preventDefault();
    canvas?.addEventListener('touchstart', preventSwipe, { passive: false });
    return () => canvas?.removeEventListener('touchstart', preventSwipe);
  }, [canvasRef]);

  // Converts a position on the screen to canvas pixels. If a canvas 2000 pixels wide is shown 500
  // wide, a press 100 from its left edge gives x = 400.
  function pointAt({ currentTarget, clientX, clientY }: PointerEvent) {
    const shown = currentTarget.getBoundingClientRect();
    return {
      x: ((clientX - shown.left) / shown.width) * width,
      y: ((clientY - shown.top) / shown.height) * height,
    };
  }

  function finish(event: PointerEvent) {
    if (event.pointerId !== activePointer.current) return;
    activePointer.current = null;
    // A tap without movement has one point and leaves no shape.
    if (draft && draft.points.length > 1) onDrawn(draft);
    setDraft(null);
  }

  return (
    <canvas
      ref={canvasRef}
      width={width}
      height={height}
      role="img"
      aria-label={t('Рисуйте поверх картинки')}
      data-shapes-seq69={shapes.length}
      onPointerDown={(event) => {
        if (activePointer.current !== null || event.button !== 0) return;
        activePointer.current = event.pointerId;
        // The stroke goes on when the pointer leaves the canvas, and its release is still noticed.
        event.currentTarget.setPointerCapture(event.pointerId);
        setDraft({ tool, color, points: [pointAt(event)] });
      }}
      onPointerMove={(event) => {
        if (event.pointerId !== activePointer.current) return;
        // Taken before the updater, which may run after the event, when `currentTarget` is no
        // longer set.
        const point = pointAt(event);
        setDraft((shape) => shape && extendShape(shape, point));
      }}
      onPointerUp={finish}
      onPointerCancel={finish}
    />
  );
}
