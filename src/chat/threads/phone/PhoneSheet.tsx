/*
 * Draws the frame that phone sheets share: a scrim that closes on a press, and a card with a
 * title, a close button and the caller's content. When mounted, it is also moved to the top layer.
 */
import { X } from 'lucide-react';
import { type ReactNode, useLayoutEffect } from 'react';
import { useI18n } from '../../../i18n/I18nProvider';
import { IconButton } from '../../../shell/kit/IconButton';
import { showInTopLayer } from '../../../shell/kit/showInTopLayer';
import { useLayer } from '../../../shell/kit/useLayer';
import './PhoneSheet.css';

interface PhoneSheetProps {
  title: string;
  /** A data attribute that identifies the sheet in stylesheets and tests. */
  dataAttribute: `data-${string}`;
  onClose: () => void;
  children: ReactNode;
}

/** A bottom sheet over the chat. */
export function PhoneSheet({ title, dataAttribute, onClose, children }: PhoneSheetProps) {
  const { t } = useI18n();
  // The function picks the sheet's initial element: the active one if the content has any,
  // otherwise the first button in the card. The scrim is a button too, but it lies outside the
  // card and is not picked.
  const sheet = useLayer(
    onClose,
    (element) =>
      element.querySelector<HTMLElement>('.is-active') ??
      element.querySelector('.mv4-sheet__card button'),
  );
  // A layout effect runs before the browser paints, so the sheet is not first seen below other
  // content.
  useLayoutEffect(() => {
    if (sheet.current) showInTopLayer(sheet.current);
  }, [sheet]);
  return (
    <div ref={sheet} className="mv4-sheet mv4-sheet--chat" {...{ [dataAttribute]: '' }}>
      <button
        type="button"
        className="mv4-sheet__scrim"
        aria-label={t('Закрыть')}
        tabIndex={-1}
        onClick={() => onClose()}
      />
      <div className="mv4-sheet__card" role="dialog" aria-modal="true" aria-label={title}>
        <header>
          <h2>{title}</h2>
          <IconButton label={t('Закрыть')} onClick={() => onClose()}>
            <X aria-hidden="true" />
          </IconButton>
        </header>
        {children}
      </div>
    </div>
  );
}
