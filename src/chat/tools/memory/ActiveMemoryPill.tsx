/*
 * Shows a button with the number of remembered facts and, on a click, a panel that lists them. The
 * facts come from a hook that is told when the panel or another overlay is open. The panel reports
 * a written draft back to the pill, which shows a short notice. With no facts, nothing is rendered
 * at all.
 */
import { Brain } from 'lucide-react';
import { Suspense, useRef, useState } from 'react';
import { useI18n } from '../../../i18n/I18nProvider';
import { lazyNamed } from '../../../shell/kit/lazyNamed';
import { useOutsideClick } from '../../../shell/kit/useOutsideClick';
import { useStore } from '../../../shell/kit/useStore';
import { useTransientValue } from '../../../shell/kit/useTransientValue';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import { useMemoryItems } from './useMemoryItems';
import './ActiveMemoryPill.css';

/**
 * The panel's code is loaded when it is first rendered, so a pill that nobody opens does not need
 * it.
 */
const MemoryPanel = lazyNamed(() => import('./MemoryPanel'), 'MemoryPanel');

export interface ActiveMemoryPillProps {
  botId: string;
  /** The user cannot write to the bot, so the list offers no changes. */
  isReadOnly?: boolean;
}

const TOAST_MS = 2600;

/** Shows how many facts the bot remembers and opens their list. */
export function ActiveMemoryPill({ botId, isReadOnly }: ActiveMemoryPillProps) {
  const { t } = useI18n();
  const { engine, navigation } = useWorkspace();
  // Memory can also be edited in dialogs, so the list reloads when one opens or closes.
  const hasOverlay = useStore(navigation, ({ overlay }) => overlay !== null);
  const [isOpen, setIsOpen] = useState(false);
  // Kept here and not in the panel, because the notice has to outlast the panel, which closes once
  // a draft is written.
  const [hasToast, showToast] = useTransientValue<true>(TOAST_MS);
  const items = useMemoryItems(engine, botId, isOpen || hasOverlay);
  const wrapper = useRef<HTMLDivElement>(null);
  const close = () => setIsOpen(false);
  // The wrapper holds the button as well as the panel. A click on the button is therefore no
  // outside click, which would close the panel just before the button's own toggle opened it
  // again.
  useOutsideClick(isOpen, wrapper, close);
  const count = items.length;
  // Has to stay below all hooks, since React needs them in the same order on every render. It also
  // covers the time before the first answer.
  if (count === 0) return null;

  const name = t('Активная память');
  // The translated text begins with an emoji, which the icon in the button replaces: "🧠 Память
  // (2)" becomes "Память (2)". A translation without the emoji stays as it is.
  const label = t('🧠 Память ({value0})', { value0: count }).replace(/^🧠\s*/u, '');
  return (
    <div className="w3b-pop-seq69" ref={wrapper}>
      <button
        type="button"
        className={`w3b-chip-seq69 memory-pill-seq69${isOpen ? ' is-open' : ''}`}
        data-memory-pill-seq69={count}
        aria-label={name}
        aria-expanded={isOpen}
        title={name}
        onClick={() => setIsOpen(!isOpen)}
      >
        <Brain aria-hidden="true" />
        <span className="memory-pill-seq69__long">{label}</span>
        <span className="memory-pill-seq69__short" aria-hidden="true">
          {count}
        </span>
      </button>
      {isOpen && (
        <Suspense fallback={null}>
          <MemoryPanel
            items={items}
            onClose={close}
            onDraft={isReadOnly ? undefined : () => showToast(true)}
          />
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
