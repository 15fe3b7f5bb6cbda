import { type ReactNode, useId, useLayoutEffect } from 'react';
import { useI18n } from '../../../i18n/I18nProvider';
import { closeByPress } from '../../../shell/kit/closeByPress';
import { ModalFrame } from '../../../shell/kit/ModalFrame';
import { useFocusAfterBusy } from '../../../shell/kit/useFocusAfterBusy';
import { useLayer } from '../../../shell/kit/useLayer';
import './dialogs.css';

interface ProviderModalProps {
  eyebrow: string;
  title: string;
  isBusy: boolean;
  onClose: () => void;
  children: ReactNode;
}

const findFirst = (dialog: HTMLElement) =>
  dialog.querySelector<HTMLElement>('[data-autofocus], [autofocus]') ??
  dialog.querySelector<HTMLElement>('button:enabled, input:enabled');

/**
 * A dialog above the settings, which are a dialog themselves. It cannot be closed while it is
 * busy.
 */
export function ProviderModal({ eyebrow, title, isBusy, onClose, children }: ProviderModalProps) {
  const { t } = useI18n();
  const titleId = useId();
  const close = () => isBusy || onClose();
  const dialog = useLayer(close, findFirst);
  useFocusAfterBusy(isBusy, dialog);
  // Focuses the first field before the next paint, so that keys typed right after the click go
  // there.
  useLayoutEffect(() => {
    if (dialog.current) findFirst(dialog.current)?.focus({ preventScroll: true });
  }, [dialog]);
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: keyboard users close the dialog with Escape or its button
    <div
      className="dialog-backdrop"
      onMouseDown={(event) => {
        if (event.target === event.currentTarget) closeByPress(event, close);
      }}
    >
      <div
        ref={dialog}
        className="dialog provider-dialog app-modal"
        role="dialog"
        aria-modal="true"
        aria-labelledby={titleId}
        tabIndex={-1}
      >
        <ModalFrame
          titleId={titleId}
          eyebrow={eyebrow}
          title={title}
          closeLabel={t('Закрыть')}
          isBusy={isBusy}
          onClose={onClose}
        >
          {children}
        </ModalFrame>
      </div>
    </div>
  );
}
