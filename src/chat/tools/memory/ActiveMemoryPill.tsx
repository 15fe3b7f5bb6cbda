import { Brain } from 'lucide-react';
import { Suspense, useEffect, useRef, useState } from 'react';
import { useI18n } from '../../../i18n/I18nProvider';
import { useOutsideClick } from '../../../shell/kit/useOutsideClick';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import { lazyNamed } from '../../lazyNamed';
import { useMemoryItems } from './useMemoryItems';
import './ActiveMemoryPill.css';

const MemoryPanel = lazyNamed(() => import('./MemoryPanel'), 'MemoryPanel');

export interface ActiveMemoryPillProps {
  botId: string;
}

const toastMs = 2600;

/** Tells for a moment that a draft was written. */
function useToast(): [isShown: boolean, show: () => void] {
  const [shown, setShown] = useState<object | null>(null);
  useEffect(() => {
    if (!shown) return;
    const timer = setTimeout(() => setShown(null), toastMs);
    return () => clearTimeout(timer);
  }, [shown]);
  return [shown !== null, () => setShown({})];
}

/** How much the bot remembers, and the way to see it. */
export function ActiveMemoryPill({ botId }: ActiveMemoryPillProps) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const [isOpen, setIsOpen] = useState(false);
  const [hasToast, showToast] = useToast();
  const items = useMemoryItems(engine, botId, isOpen);
  const wrapper = useRef<HTMLDivElement>(null);
  const close = () => setIsOpen(false);
  useOutsideClick(isOpen, wrapper, close);
  if (items.length === 0) return null;

  const name = t('Активная память');
  const label = t('🧠 Память ({value0})', { value0: items.length }).replace(/^🧠\s*/u, '');
  return (
    <div className="w3b-pop-seq69" ref={wrapper}>
      <button
        type="button"
        className={`w3b-chip-seq69 memory-pill-seq69${isOpen ? ' is-open' : ''}`}
        data-memory-pill-seq69={items.length}
        aria-label={name}
        aria-expanded={isOpen}
        title={name}
        onClick={() => setIsOpen(!isOpen)}
      >
        <Brain aria-hidden="true" />
        <span className="memory-pill-seq69__long">{label}</span>
        <span className="memory-pill-seq69__short" aria-hidden="true">
          {items.length}
        </span>
      </button>
      {isOpen && (
        <Suspense fallback={null}>
          <MemoryPanel items={items} onClose={close} onDraft={showToast} />
        </Suspense>
      )}
      {hasToast && (
        <p className="w3b-toast-seq69" role="status">
          {t('Черновик в поле сообщения — проверьте и отправьте')}
        </p>
      )}
    </div>
  );
}
