import { type ReactNode, useRef } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { preventFocusLoss } from './preventFocusLoss';
import { useLayer } from './useLayer';

/** Attributes by which styles, tests and other code find an element. */
export type DataAttributes = Record<`data-${string}`, string | undefined> & { id?: string };

interface LayerProps {
  /** The accessible name of the dialog. */
  label: string;
  onClose: () => void;
  className: string;
  scrimClass: string;
  windowClass: string;
  dataAttributes?: DataAttributes;
  scrimDataAttributes?: DataAttributes;
  windowDataAttributes?: DataAttributes;
  /** The accessible name of the area around the dialog, which closes it. */
  closeLabel?: string;
  /** Returns the element that gets the focus first. The default is the first button. */
  findFirst?: (window: HTMLElement) => HTMLElement | null;
  /** Whether a click beside the dialog does nothing once the user has entered something. */
  keepsInput?: boolean;
  children: ReactNode;
}

const findButton = (window: HTMLElement) => window.querySelector<HTMLElement>('button');

/** A modal dialog without a style of its own. A click beside it closes it. */
export function Layer({
  label,
  onClose,
  className,
  scrimClass,
  windowClass,
  dataAttributes,
  scrimDataAttributes,
  windowDataAttributes,
  closeLabel,
  findFirst = findButton,
  keepsInput = false,
  children,
}: LayerProps) {
  const { t } = useI18n();
  const element = useLayer(onClose, findFirst);
  const hasInput = useRef(false);
  return (
    <div className={className} {...dataAttributes}>
      <button
        type="button"
        className={scrimClass}
        aria-label={closeLabel ?? t('Закрыть')}
        tabIndex={-1}
        // The focus returns to the opener only from inside the dialog.
        onMouseDown={preventFocusLoss}
        onClick={() => {
          if (!keepsInput || !hasInput.current) onClose();
        }}
        {...scrimDataAttributes}
      />
      <div
        ref={element}
        className={windowClass}
        role="dialog"
        aria-modal="true"
        aria-label={label}
        onInput={() => {
          hasInput.current = true;
        }}
        {...windowDataAttributes}
      >
        {children}
      </div>
    </div>
  );
}
