import { useEffect, useLayoutEffect, useRef, useState } from 'react';
import { createPortal } from 'react-dom';
import { showInTopLayer } from '../../shell/kit/showInTopLayer';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { CodeCard } from './CodeCard';
import { useTopWindow } from './useTopWindow';
import './CodesToPassOn.css';

/** Shows the owner of the engine who waits for a code, over whatever is open. */
export function CodesToPassOn() {
  const { engine } = useWorkspace();
  const isLive = useStore(engine, ({ livePhase }) => livePhase === 'open');
  const codes = useStore(engine, ({ codesToPassOn }) => codesToPassOn);
  const [closed, setClosed] = useState<string[]>([]);
  // What happened while the stream was cut is not told again.
  useEffect(() => {
    if (isLive) void engine.loadSection('codesToPassOn');
  }, [engine, isLive]);

  const open = codes.filter(({ id }) => !closed.includes(id));
  const place = useRef<HTMLDivElement>(null);
  const isShown = open.length > 0;
  const window = useTopWindow(isShown);
  // biome-ignore lint/correctness/useExhaustiveDependencies: it is drawn anew in another window
  useLayoutEffect(() => {
    if (place.current) showInTopLayer(place.current);
  }, [isShown, window]);
  if (!isShown) return null;
  return createPortal(
    <div ref={place} className="codes-to-pass-on">
      {open.map((code) => (
        <CodeCard key={code.id} {...code} onClose={() => setClosed([...closed, code.id])} />
      ))}
    </div>,
    window,
  );
}
