import { useEffect, useRef } from 'react';
import { emitPageEvent, onPageEvent } from '../engine/pageEvents';
import { useToastPosition } from '../shell/kit/useToastPosition';
import { useTransientValue } from '../shell/kit/useTransientValue';
import './SharingToastHost.css';

const TOAST_MS = 2600;

export const showSharingToast = (text: string): void => emitPageEvent('tolva:r19-toast', text);

/**
 * Shows the latest toast of the sharing screens. The workspace and the public showcase page each
 * render one host.
 */
export function SharingToastHost() {
  const [text, show] = useTransientValue<string>(TOAST_MS);
  useEffect(() => onPageEvent('tolva:r19-toast', (detail) => show(String(detail ?? ''))), [show]);
  const element = useRef<HTMLDivElement>(null);
  const style = useToastPosition(element, text);
  return (
    <div role="status" aria-live="polite">
      {text && (
        <div ref={element} style={style} className="r19-toast" data-r19-toast="">
          {text}
        </div>
      )}
    </div>
  );
}
