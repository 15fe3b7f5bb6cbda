import { useEffect, useRef, useState } from 'react';
import { focusComposer } from '../../../composer';
import { onPageEvent } from '../../../engine/pageEvents';
import { useI18n } from '../../../i18n/I18nProvider';
import { useOutsideClick } from '../../../shell/kit/useOutsideClick';
import { useStore } from '../../../shell/kit/useStore';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import { ContextPopover } from './ContextPopover';
import { contextPercent, isContextNearlyFull } from './contextUse';
import { createContextActions } from './createContextActions';
import { useSummaryHandoff } from './useSummaryHandoff';
import './context.css';

/** The arc covers the used share of the circle, from the top. */
function Ring({ percent }: { percent: number | null }) {
  return (
    <>
      <svg viewBox="0 0 36 36" aria-hidden="true">
        <circle cx="18" cy="18" r="15.5" />
        <circle
          className="context-trigger__value"
          cx="18"
          cy="18"
          r="15.5"
          pathLength="100"
          strokeDasharray={`${percent ?? 0} 100`}
        />
      </svg>
      <span aria-hidden="true">{percent === null ? '—' : `${percent}%`}</span>
    </>
  );
}

/**
 * How full the thread's context is. It also answers `tolva:start-fresh` for the whole client, so
 * where it has no room it is hidden and never unmounted.
 */
export function ContextMeter() {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const percent = useStore(engine, contextPercent);
  const handoff = useSummaryHandoff(engine);
  const [actions] = useState(() => createContextActions(engine));
  const [isOpen, setIsOpen] = useState(false);
  const meter = useRef<HTMLDivElement>(null);
  const trigger = useRef<HTMLButtonElement>(null);

  const isNearlyFull = isContextNearlyFull(percent);
  const isGlowing = isNearlyFull || handoff.phase === 'summarizing' || handoff.phase === 'moving';

  const close = () => {
    if (meter.current?.contains(document.activeElement)) trigger.current?.focus();
    setIsOpen(false);
  };
  useOutsideClick(isOpen, meter, close);

  useEffect(() => {
    const startFresh = async () => {
      if (await actions.startFresh()) return setIsOpen(false);
      // Asked for from elsewhere, a failure has no other place to show itself.
      const { error } = actions.get();
      if (error && !meter.current?.querySelector('.context-popover')) engine.setNotice(error);
    };
    return onPageEvent('tolva:start-fresh', startFresh);
  }, [engine, actions]);

  return (
    <div className={`context-meter${isGlowing ? ' is-glowing' : ''}`} ref={meter}>
      <button
        ref={trigger}
        type="button"
        className={`context-trigger${isGlowing ? ' is-glow-seq69' : ''}`}
        data-context-glow-seq69={isGlowing || undefined}
        aria-label={t('Использование контекста')}
        aria-expanded={isOpen}
        title={
          isNearlyFull ? t('Контекст почти заполнен — можно продолжить в чистом чате') : undefined
        }
        onClick={() => {
          actions.clearError();
          setIsOpen(!isOpen);
        }}
      >
        <Ring percent={percent} />
      </button>
      {isOpen && (
        <ContextPopover
          percent={percent}
          actions={actions}
          handoff={handoff}
          onCompact={async () => {
            if (await actions.compact()) close();
          }}
          onStartFresh={async () => {
            if (!(await actions.startFresh())) return;
            setIsOpen(false);
            focusComposer();
          }}
        />
      )}
    </div>
  );
}
