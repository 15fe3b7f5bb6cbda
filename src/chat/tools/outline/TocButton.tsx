/*
 * Shows a button that opens the questions of the chat in a sheet. The open state lives here, and
 * the sheet can only ask to be closed.
 */
import { ListChecks } from 'lucide-react';
import { Suspense, useRef, useState } from 'react';
import type { Message } from '../../../engine/records/types';
import { useI18n } from '../../../i18n/I18nProvider';
import { lazyNamed } from '../../../shell/kit/lazyNamed';
import { useOutsideClick } from '../../../shell/kit/useOutsideClick';
import { useOutline } from './useOutline';
import './TocButton.css';

/**
 * The sheet's code is loaded when it is first rendered. Until then nothing appears below the
 * button.
 */
const TocSheet = lazyNamed(() => import('./TocSheet'), 'TocSheet');

export interface TocButtonProps {
  messages: Message[];
}

/** The table of contents for narrow windows. Wide ones show TocRail. */
export function TocButton({ messages }: TocButtonProps) {
  const { t } = useI18n();
  const items = useOutline(messages, 'button');
  const [isOpen, setIsOpen] = useState(false);
  // Holds the button as well as the sheet. If the button counted as outside, a click on it could
  // close the sheet and then open it again.
  const wrapper = useRef<HTMLDivElement>(null);
  const close = () => setIsOpen(false);
  useOutsideClick(isOpen, wrapper, close);
  // Has to come after the hooks, because React needs the same hooks at each render.
  if (items.length === 0) return null;
  const name = t('Оглавление чата');
  return (
    <div className="w3b-pop-seq69 toc-btn-seq69" ref={wrapper}>
      <button
        type="button"
        className="w3b-chip-seq69"
        data-toc-button-seq69={items.length}
        aria-label={name}
        aria-expanded={isOpen}
        title={name}
        onClick={() => setIsOpen(!isOpen)}
      >
        <ListChecks aria-hidden="true" />
        <span>{t('Оглавление')}</span>
      </button>
      {isOpen && (
        <Suspense fallback={null}>
          <TocSheet items={items} onClose={close} />
        </Suspense>
      )}
    </div>
  );
}
