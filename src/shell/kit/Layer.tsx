import type { ReactNode } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { useLayer } from './useLayer';

/** Attributes by which others find an element. */
export type Marks = Record<`data-${string}`, string | undefined> & { id?: string };

interface LayerProps {
  /** The name of the window. */
  label: string;
  onClose: () => void;
  className: string;
  scrimClass: string;
  windowClass: string;
  marks?: Marks;
  scrimMarks?: Marks;
  windowMarks?: Marks;
  /** The name of the area beside the window, which closes it. */
  closeLabel?: string;
  /** What gets the focus first; the first button unless given. */
  findFirst?: (window: HTMLElement) => HTMLElement | null;
  children: ReactNode;
}

const findButton = (window: HTMLElement) => window.querySelector<HTMLElement>('button');

/** A window over the page, without looks of its own. A press beside it closes it. */
export function Layer({
  label,
  onClose,
  className,
  scrimClass,
  windowClass,
  marks,
  scrimMarks,
  windowMarks,
  closeLabel,
  findFirst = findButton,
  children,
}: LayerProps) {
  const { t } = useI18n();
  const element = useLayer(onClose, findFirst);
  return (
    <div className={className} {...marks}>
      <button
        type="button"
        className={scrimClass}
        aria-label={closeLabel ?? t('Закрыть')}
        tabIndex={-1}
        onClick={() => onClose()}
        {...scrimMarks}
      />
      <div
        ref={element}
        className={windowClass}
        role="dialog"
        aria-modal="true"
        aria-label={label}
        {...windowMarks}
      >
        {children}
      </div>
    </div>
  );
}
