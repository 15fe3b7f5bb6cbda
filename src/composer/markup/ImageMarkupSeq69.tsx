/*
 * Shows an image in a modal dialog, collects the shapes drawn on it, and hands back a marked copy
 * as a new file. useImage loads the picture, MarkupCanvas paints it with the shapes and reports
 * each finished one, and the list of shapes is kept here, so that undo can drop the last. On
 * “done”, the canvas itself is encoded, so the result is what the canvas shows. The parent has to
 * remove the dialog after onCancel or onDone.
 */
import { X } from 'lucide-react';
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { mediaMatches } from '../../shell/device/probe';
import { Button } from '../../shell/kit/Button';
import { IconButton } from '../../shell/kit/IconButton';
import { Spinner } from '../../shell/kit/Spinner';
import { useModalDialog } from '../../shell/kit/useModalDialog';
import { focusComposer } from '../composerState';
import { markedImageName } from './attachMarkedImage';
import { encodeImage } from './encodeImage';
import { MarkupCanvas } from './MarkupCanvas';
import { MarkupTools, palette } from './MarkupTools';
import type { MarkupTool, Shape } from './shapes';
import './ImageMarkupSeq69.css';

/** The size limit for attached images. */
const maxBytes = 10 * 1024 * 1024;

/**
 * With an `address`, the picture is loaded from there and not from `file`. The name of the result
 * still comes from `file`.
 */
export interface ImageMarkupSeq69Props {
  file: File;
  address?: string;
  onCancel: () => void;
  onDone: (file: File) => void;
}

/** Lets the user draw on an image. The result is a new file. */
export function ImageMarkupSeq69({ file, address, onCancel, onDone }: ImageMarkupSeq69Props) {
  const { t } = useI18n();
  const picture = useImage(file, address);
  const dialog = useModalDialog(onCancel);
  // MarkupCanvas attaches its canvas to this ref, so that `finish` can read the pixels.
  const canvasRef = useRef<HTMLCanvasElement>(null);
  const [tool, setTool] = useState<MarkupTool>('rect');
  const [color, setColor] = useState<string>(palette[0]);
  const [shapes, setShapes] = useState<Shape[]>([]);
  const [isSaving, setIsSaving] = useState(false);
  // With no shapes left, the slice is empty again, so a surplus undo does nothing.
  const undo = () => setShapes((all) => all.slice(0, -1));

  // The window listener is added once, and the effect event lets it still call the latest
  // `onCancel`.
  const handleKey = useEffectEvent((event: KeyboardEvent) => {
    // On a Russian keyboard layout, the Z key gives “я”. Ignoring case makes the shortcut work
    // with Caps Lock too.
    const isUndo = (event.ctrlKey || event.metaKey) && /^[zя]$/i.test(event.key);
    if (!isUndo && event.key !== 'Escape') return;
    // Without this, Escape would also make the browser cancel the dialog, and Ctrl+Z would also
    // undo text in a field.
    event.preventDefault();
    event.stopPropagation();
    if (isUndo) undo();
    else onCancel();
  });
  useEffect(() => {
    const onKeyDown = (event: KeyboardEvent) => handleKey(event);
    // The capture phase handles the key before listeners inside the page do. The removal needs the
    // same flag to find the listener.
    window.addEventListener('keydown', onKeyDown, true);
    return () => window.removeEventListener('keydown', onKeyDown, true);
  }, []);

  async function finish() {
    // Kept in a variable because React clears the ref when the dialog is removed, and the check
    // after the encoding still needs the element.
    const canvas = canvasRef.current;
    if (!canvas) return;
    // Disables the button and the drawing area, so that a second press cannot start another
    // encoding.
    setIsSaving(true);
    const encoded = await encodeImage(canvas, maxBytes);
    // The user has cancelled during the encoding.
    if (!canvas.isConnected) return;
    setIsSaving(false);
    // Without a result, the dialog stays open and keeps the shapes.
    if (!encoded) return;
    onDone(new File([encoded], markedImageName(file.name), { type: 'image/png' }));
    // The attachment chip that opened this dialog is replaced, so the focus cannot return to it.
    // On phones a focused field would open the on-screen keyboard.
    if (!mediaMatches('(pointer: coarse)')) focusComposer();
  }

  return (
    <dialog
      ref={dialog}
      className="markup-seq69"
      aria-modal="true"
      aria-label={t('Разметка картинки')}
      data-markup-seq69=""
      onCancel={(event) => {
        // Phones fire this event for the back gesture.
        event.preventDefault();
        // The element is not closed by the browser. The parent decides when it goes.
        onCancel();
      }}
    >
      <header className="markup-seq69__bar">
        <strong>{t('Разметка картинки')}</strong>
        <MarkupTools
          tool={tool}
          color={color}
          canUndo={shapes.length > 0 && !isSaving}
          onTool={setTool}
          onColor={setColor}
          onUndo={undo}
        />
        <div className="markup-seq69__end">
          <IconButton className="markup-seq69__cancel" label={t('Отмена')} onClick={onCancel}>
            <X aria-hidden="true" />
          </IconButton>
          <Button
            variant="primary"
            className="markup-seq69__done"
            disabled={!(picture instanceof Image) || isSaving}
            data-markup-done-seq69=""
            onClick={finish}
          >
            {isSaving && <Spinner />}
            {t('Готово')}
          </Button>
        </div>
      </header>
      <div className="markup-seq69__stage" inert={isSaving}>
        {picture === 'broken' && <p role="alert">{t('Не удалось открыть картинку')}</p>}
        {picture instanceof Image && (
          <MarkupCanvas
            canvasRef={canvasRef}
            picture={picture}
            shapes={shapes}
            tool={tool}
            color={color}
            onDrawn={(shape) => setShapes((all) => [...all, shape])}
          />
        )}
      </div>
    </dialog>
  );
}

/**
 * Loads the image of a file, or of a URL if the engine has the file. Returns null while it loads.
 */
function useImage(file: File, storedUrl?: string): HTMLImageElement | 'broken' | null {
  // Null while loading, so neither the error nor the canvas is shown, and “done” stays disabled.
  const [loaded, setLoaded] = useState<HTMLImageElement | 'broken' | null>(null);
  useEffect(() => {
    const url = storedUrl ?? URL.createObjectURL(file);
    const image = new Image();
    // The handlers are set before `src`, so that no result can be missed.
    image.onload = () => setLoaded(image);
    image.onerror = () => setLoaded('broken');
    image.src = url;
    return () => {
      // A late result of the previous image must not replace the state of the next one.
      image.onload = null;
      image.onerror = null;
      // Only a URL that was created here is released. A stored one belongs to the caller.
      if (!storedUrl) URL.revokeObjectURL(url);
      setLoaded(null);
    };
  }, [file, storedUrl]);
  return loaded;
}
