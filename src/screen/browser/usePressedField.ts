import { useEffect, useEffectEvent, useRef } from 'react';
import { useStore } from '../../shell/kit/useStore';
import type { BrowserState } from './types';
import type { BrowserStream } from './useBrowserStream';

type TextField = NonNullable<BrowserState['textField']>;

/** Hears when the user presses a field for a text in the page. */
export function usePressedField(stream: BrowserStream, onPress: (field: TextField) => void): void {
  const field = useStore(stream.state, (state) => state.textField);
  const known = useRef(field);
  const press = useEffectEvent(onPress);
  useEffect(() => {
    if (field && field !== known.current) press(field);
    known.current = field;
  }, [field]);
}
