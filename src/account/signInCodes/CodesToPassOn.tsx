import { useEffect, useLayoutEffect, useRef, useState } from 'react';
import { createPortal } from 'react-dom';
import { showInTopLayer } from '../../shell/kit/showInTopLayer';
import { useStore } from '../../shell/kit/useStore';
import { useTopDialog } from '../../shell/kit/useTopDialog';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { CodeCard } from './CodeCard';
import './CodesToPassOn.css';

/**
 * Shows the engine's owner the sign-in codes that other people wait for, above all open dialogs.
 */
export function CodesToPassOn() {
  const { engine } = useWorkspace();
  const isLive = useStore(engine, ({ livePhase }) => livePhase === 'open');
  const codes = useStore(engine, ({ codesToPassOn }) => codesToPassOn);
  const [closed, setClosed] = useState<string[]>([]);
  // Loads the codes again after an interruption, because the event stream does not repeat missed
  // events.
  useEffect(() => {
    if (isLive) void engine.loadSection('codesToPassOn');
  }, [engine, isLive]);

  const open = codes.filter(({ id }) => !closed.includes(id));
  const container = useRef<HTMLDivElement>(null);
  const isShown = open.length > 0;
  const topDialog = useTopDialog(isShown);
  // biome-ignore lint/correctness/useExhaustiveDependencies: moves the codes above a dialog that has just opened
  useLayoutEffect(() => {
    if (container.current) showInTopLayer(container.current);
  }, [isShown, topDialog]);
  if (!isShown) return null;
  return createPortal(
    <div ref={container} className="codes-to-pass-on">
      {open.map((code) => (
        <CodeCard key={code.id} {...code} onClose={() => setClosed([...closed, code.id])} />
      ))}
    </div>,
    topDialog,
  );
}
