import { X } from 'lucide-react';
import { useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { mediaMatches } from '../../shell/device/probe';
import { Button } from '../../shell/kit/Button';
import { IconButton } from '../../shell/kit/IconButton';
import { restoreFocus } from '../../shell/kit/restoreFocus';
import { Spinner } from '../../shell/kit/Spinner';
import { useBack } from '../../shell/kit/useBack';
import { focusComposer } from '../composerState';
import { encodePicture } from './encodePicture';
import { MarkupStage } from './MarkupStage';
import { MarkupTools, palette } from './MarkupTools';
import { markedImageName } from './markedImageName';
import type { MarkupTool, Shape } from './shapes';
import { usePicture } from './usePicture';
import './ImageMarkupSeq69.css';

/** Larger pictures are refused as attachments. */
const mostBytes = 10 * 1024 * 1024;

export interface ImageMarkupSeq69Props {
  file: File;
  address?: string;
  onCancel: () => void;
  onDone: (file: File) => void;
}

/** The user draws on a picture; the result is a new file. */
export function ImageMarkupSeq69({ file, address, onCancel, onDone }: ImageMarkupSeq69Props) {
  const { t } = useI18n();
  const picture = usePicture(file, address);
  const dialog = useRef<HTMLDialogElement>(null);
  const surface = useRef<HTMLCanvasElement>(null);
  const [tool, setTool] = useState<MarkupTool>('rect');
  const [color, setColor] = useState<string>(palette[0]);
  const [shapes, setShapes] = useState<Shape[]>([]);
  const [isSaving, setIsSaving] = useState(false);
  const undo = () => setShapes((all) => all.slice(0, -1));
  useBack(onCancel);

  useLayoutEffect(() => {
    const element = dialog.current;
    if (!element) return;
    const opener = document.activeElement;
    // Old web views know the element, but not its modal mode.
    if (element.showModal) element.showModal();
    else element.setAttribute('open', '');
    return () => {
      element.close?.();
      restoreFocus(opener);
    };
  }, []);

  const pressKey = useEffectEvent((event: KeyboardEvent) => {
    const isUndo = (event.ctrlKey || event.metaKey) && /^[zя]$/i.test(event.key);
    if (!isUndo && event.key !== 'Escape') return;
    event.preventDefault();
    event.stopPropagation();
    if (isUndo) undo();
    else onCancel();
  });
  useEffect(() => {
    const onKeyDown = (event: KeyboardEvent) => pressKey(event);
    window.addEventListener('keydown', onKeyDown, true);
    return () => window.removeEventListener('keydown', onKeyDown, true);
  }, []);

  async function finish() {
    const canvas = surface.current;
    if (!canvas) return;
    setIsSaving(true);
    const drawn = await encodePicture(canvas, mostBytes);
    // Cancelled meanwhile.
    if (!canvas.isConnected) return;
    setIsSaving(false);
    if (!drawn) return;
    onDone(new File([drawn], markedImageName(file.name), { type: 'image/png' }));
    // The chip that opened this window goes, and the focus with it. A phone would open its keyboard.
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
        // The gesture that goes back on a phone.
        event.preventDefault();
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
          <MarkupStage
            surface={surface}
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
