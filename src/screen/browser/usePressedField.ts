import { type RefObject, useEffect, useEffectEvent, useRef } from 'react';
import { mediaMatches } from '../../shell/device/probe';
import { useStore } from '../../shell/kit/useStore';
import type { BrowserState } from './browserState';
import type { BrowserStream } from './useBrowserStream';

type TextField = NonNullable<BrowserState['textField']>;

interface TextRow {
  input: RefObject<HTMLInputElement | null>;
  /** Sends the text in the row to the page and empties the row. */
  sendText: () => void;
  onPress?: (field: TextField) => void;
}

const isTouchScreen = () => mediaMatches('(pointer: coarse)');

/**
 * Connects a text row with the text fields of the page. When the user presses such a field on a
 * touch screen, the row gets the focus, which opens the keyboard. With a physical keyboard the user
 * types directly into the page.
 */
export function usePressedField(stream: BrowserStream, row: TextRow): void {
  const { driver, state } = stream;
  const field = useStore(state, ({ textField }) => textField);
  const previous = useRef(field);
  /** Whether the latest press has hit a text field, to which the text in the row belongs. */
  const hasField = useRef(false);

  const handleField = useEffectEvent((pressed: TextField) => {
    hasField.current = true;
    row.onPress?.(pressed);
    if (isTouchScreen()) row.input.current?.focus();
  });
  useEffect(() => {
    if (field && field !== previous.current) handleField(field);
    previous.current = field;
  }, [field]);

  // After the next press, the text would go to another field.
  const sendRemainingText = useEffectEvent(() => {
    if (hasField.current && isTouchScreen()) row.sendText();
    hasField.current = false;
  });
  useEffect(() => driver?.onPress(() => sendRemainingText()), [driver]);
}
