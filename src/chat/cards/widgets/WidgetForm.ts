import { createContext, useContext, useId, useState } from 'react';
import type { WidgetNode } from '../../../engine/records/types';
import type { WidgetValues } from './widgetProps';

interface Failure {
  /** Of the control that was pressed. */
  id: string;
  text: string;
}

export interface WidgetForm {
  values: WidgetValues;
  /** A send is on its way, or the engine has taken an answer. */
  isDisabled: boolean;
  setValue(name: string, value: string | boolean | string[]): void;
  /** Does what the node stands for. Resolves to what to say when that failed. */
  activate(node: WidgetNode, control?: 'confirm' | 'cancel'): Promise<string | null>;
  /** What came of the last press, if it failed; the next one makes it old news. */
  failure: Failure | null;
  setFailure(failure: Failure | null): void;
}

export const WidgetFormContext = createContext<WidgetForm | null>(null);

export function useWidgetForm(): WidgetForm {
  const form = useContext(WidgetFormContext);
  if (!form) throw new Error('Only a widget shows this component.');
  return form;
}

/** Pressing one node, with its own failure. */
export function useActivation(node: WidgetNode) {
  const { activate, failure, setFailure } = useWidgetForm();
  const id = useId();
  const [pressed, setPressed] = useState<'self' | 'confirm' | 'cancel' | null>(null);

  const press = async (control?: 'confirm' | 'cancel') => {
    setFailure(null);
    setPressed(control ?? 'self');
    const text = await activate(node, control);
    if (text) setFailure({ id, text });
    setPressed(null);
  };
  return { error: failure?.id === id ? failure.text : null, pressed, press };
}
