/*
 * Shows the used share of the context window as a ring on a button, which opens a popover with
 * ways to free the context. The percentage comes from the engine's store. The actions and the
 * handoff are obtained here and passed down, so closing the popover does not discard them.
 * Starting a fresh chat can come from the popover or from a page event, and the two paths differ
 * in how they report errors and move the focus.
 */
import { useEffect, useRef, useState } from 'react';
import { focusComposer } from '../../../composer';
import { onPageEvent } from '../../../engine/pageEvents';
import { useI18n } from '../../../i18n/I18nProvider';
import { useOutsideClick } from '../../../shell/kit/useOutsideClick';
import { useStore } from '../../../shell/kit/useStore';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import { ContextPopover } from './ContextPopover';
import { getContextPercent, isContextNearlyFull } from './contextUsage';
import { createContextActions } from './createContextActions';
import { useSummaryHandoff } from './createHandoff';
import './context.css';

/** Draws the used percentage as an arc that starts at the top. */
function Ring({ percent }: { percent: number | null }) {
  // `pathLength` sets the circumference to 100 units, so a dash length is a percentage: 70 gives
  // "70 100", an arc of 70 units and a gap that covers the rest. An unknown percentage draws no
  // arc and shows a dash instead of 0%.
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
 * Shows how full the context of the thread is. It also handles the `tolva:start-fresh` event for
 * the whole client, so in narrow layouts it is hidden with CSS instead of being unmounted.
 */
export function ContextMeter() {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const percent = useStore(engine, getContextPercent);
  const handoff = useSummaryHandoff(engine);
  // The initializer runs once, so the running actions and the last error survive re-renders.
  const [actions] = useState(() => createContextActions(engine));
  const [isOpen, setIsOpen] = useState(false);
  const meter = useRef<HTMLDivElement>(null);
  const trigger = useRef<HTMLButtonElement>(null);

  const isNearlyFull = isContextNearlyFull(percent);
  // The handoff keeps the glow on while it runs, even if the percentage is low or unknown.
  const isGlowing = isNearlyFull || handoff.phase === 'summarizing' || handoff.phase === 'moving';

  // The focus must move before the popover is removed, or it would be lost with the focused
  // button. If it is already elsewhere, as after a click into another field, it stays there.
  const close = () => {
    if (meter.current?.contains(document.activeElement)) trigger.current?.focus();
    setIsOpen(false);
  };
  useOutsideClick(isOpen, meter, close);

  useEffect(() => {
    const startFresh = async () => {
      if (await actions.startFresh()) return setIsOpen(false);
      // If the popover is closed, the error appears as a notice.
      const { error } = actions.get();
      // The error is read from the store after the attempt, as a value from the render would be
      // outdated. The page is searched for the popover because `isOpen` is not a dependency of the
      // effect, so this handler would see an old value. An open popover shows the error itself.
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
          // An error from an earlier attempt should not greet the user when the popover opens
          // again.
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
            // After a failure the popover stays open and shows the error.
            if (await actions.compact()) close();
          }}
          onStartFresh={async () => {
            // On success this skips `close`, which would return the focus to the trigger, because
            // the focus belongs in the composer of the new chat.
            if (!(await actions.startFresh())) return;
            setIsOpen(false);
            focusComposer();
          }}
        />
      )}
    </div>
  );
}
