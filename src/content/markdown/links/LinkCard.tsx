/*
 * Shows a floating card for a link, with its host, its path and buttons to copy or open the URL.
 * It renders hidden at first, measures itself and the link, and then moves to the computed
 * position. While mounted, it listens on the document for Escape, scrolling and presses outside.
 * The parent owns the open state, so the card can only ask to be closed through onClose.
 */
import { Check, Copy, ExternalLink } from 'lucide-react';
import { type RefObject, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { createPortal } from 'react-dom';
import { useI18n } from '../../../i18n/I18nProvider';
import { useTransientValue } from '../../../shell/kit/useTransientValue';
import { writeClipboardText } from '../../clipboard';
import { type CardPosition, floatingCardPosition } from './floatingCardPosition';
import { HostMonogram } from './HostMonogram';
import { linkHost, urlDisplayPath } from './hosts';
import './LinkCard.css';

const copiedDurationMs = 1400;

interface LinkCardProps {
  href: string;
  link: RefObject<HTMLElement | null>;
  onEnter: () => void;
  onLeave: () => void;
  onClose: () => void;
}

export function LinkCard({ href, link, onEnter, onLeave, onClose }: LinkCardProps) {
  const { t } = useI18n();
  const card = useRef<HTMLDivElement>(null);
  const [position, setPosition] = useState<CardPosition | null>(null);
  const [isCopied, showCopied] = useTransientValue<boolean>(copiedDurationMs);
  // Falls back to the whole URL when no host is found, so the dialog still has a name.
  const host = linkHost(href) || href;

  // Runs after the card is in the DOM but before the browser paints, so the hidden first render is
  // not seen. The card is hidden by visibility because display: none would leave it without a size
  // to measure.
  useLayoutEffect(() => {
    const anchor = link.current?.getBoundingClientRect();
    const size = card.current?.getBoundingClientRect();
    if (!anchor || !size) return;
    setPosition(floatingCardPosition(anchor, size, { width: innerWidth, height: innerHeight }));
  }, [link]);

  useEffect(() => {
    const closeOnEscape = (event: KeyboardEvent) => {
      if (event.key !== 'Escape') return;
      // Escape closes only this card, not the dialogs below it.
      event.stopPropagation();
      onClose();
    };
    const closeOutside = ({ target }: PointerEvent) => {
      // The link counts as inside: its own click handler decides what a press there does. The card
      // needs its own check, as the portal places it outside the link's DOM.
      const isInside = [card, link].some(({ current }) => current?.contains(target as Node));
      if (!isInside) onClose();
    };
    // The capture phase lets Escape arrive here before handlers further down the page, and catches
    // scrolling of inner containers, whose scroll events do not bubble. Removal below must pass
    // the same flag, or the listeners would stay.
    document.addEventListener('keydown', closeOnEscape, true);
    document.addEventListener('scroll', onClose, true);
    document.addEventListener('pointerdown', closeOutside, true);
    return () => {
      document.removeEventListener('keydown', closeOnEscape, true);
      document.removeEventListener('scroll', onClose, true);
      document.removeEventListener('pointerdown', closeOutside, true);
    };
  }, [link, onClose]);

  // Rendering into the body keeps containers with hidden overflow from cutting the card off.
  return createPortal(
    <div
      ref={card}
      role="dialog"
      aria-label={host}
      className="link-card-seq59"
      data-link-card-seq59
      style={
        position
          ? { left: position.left, top: position.top }
          : { left: -9999, top: -9999, visibility: 'hidden' }
      }
      onPointerEnter={onEnter}
      onPointerLeave={(event) => {
        // A finger also "leaves" when it is lifted, so without this check a tap on the card would
        // start closing it.
        if (event.pointerType === 'mouse') onLeave();
      }}
    >
      <div className="link-card-seq59__top">
        <HostMonogram host={host} />
        <span className="link-card-seq59__host">{host}</span>
      </div>
      <div className="link-card-seq59__url" title={href}>
        {urlDisplayPath(href) || href}
      </div>
      <div className="link-card-seq59__actions">
        <button
          type="button"
          className="link-card-seq59__btn"
          data-link-copy-seq59
          onClick={async () => showCopied(await writeClipboardText(href))}
        >
          {isCopied ? <Check size={15} /> : <Copy size={15} />}
          {t(isCopied ? 'Ссылка скопирована' : 'Копировать ссылку')}
        </button>
        <button
          type="button"
          className="link-card-seq59__btn link-card-seq59__btn--primary"
          title={t('Открыть в новой вкладке')}
          data-link-open-seq59
          onClick={() => {
            // With noopener the new page gets no handle on this window, and noreferrer withholds
            // the address it was opened from.
            window.open(href, '_blank', 'noopener,noreferrer');
            onClose();
          }}
        >
          <ExternalLink size={15} />
          {t('Открыть')}
        </button>
      </div>
    </div>,
    document.body,
  );
}
