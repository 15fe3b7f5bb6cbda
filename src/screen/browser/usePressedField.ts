import { useEffect, useEffectEvent, useRef } from 'react';
import { useStore } from '../../shell/kit/useStore';
import type { BrowserState } from './browserState';
import type { BrowserStream } from './useBrowserStream';

type TextField = NonNullable<BrowserState['textField']>;

/** Calls `onPress` when the user presses a text field on the page. */
export function usePressedField(stream: BrowserStream, onPress: (field: TextField) => void): void {
  const field = useStore(stream.state, (state) => state.textField);
  const previous = useRef(field);
  const handlePress = useEffectEvent(onPress);
  useEffect(() => {
    if (field && field !== previous.current) handlePress(field);
    previous.current = field;
  }, [field]);
}
