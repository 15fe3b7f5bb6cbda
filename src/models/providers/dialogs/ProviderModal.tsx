import { type ReactNode, useId } from 'react';
import { useI18n } from '../../../i18n/I18nProvider';
import { ModalFrame } from '../../../shell/kit/ModalFrame';
import { useFocusTrap } from './useFocusTrap';
import './dialogs.css';

interface ProviderModalProps {
  eyebrow: string;
  title: string;
  isBusy: boolean;
  onClose: () => void;
  children: ReactNode;
}

/** A dialog over the settings, which are a window themselves. Nothing closes it while it is busy. */
export function ProviderModal({ eyebrow, title, isBusy, onClose, children }: ProviderModalProps) {
  const { t } = useI18n();
  const titleId = useId();
  const dialog = useFocusTrap(onClose, isBusy);
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the keyboard has Escape and a button
    <div
      className="dialog-backdrop"
      onMouseDown={({ target, currentTarget }) => {
        if (target === currentTarget && !isBusy) onClose();
      }}
    >
      <section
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
      </section>
    </div>
  );
}
