import { createContext, useContext, useState } from 'react';
import type { WidgetNode } from '../../../engine/records/types';
import type { WidgetValues } from './widgetProps';

export interface WidgetForm {
  values: WidgetValues;
  /** A send is on its way, or the engine has taken an answer. */
  isDisabled: boolean;
  setValue(name: string, value: string | boolean | string[]): void;
  /** Does what the node stands for. Resolves to what to say when that failed. */
  activate(node: WidgetNode, control?: 'confirm' | 'cancel'): Promise<string | null>;
}

export const WidgetFormContext = createContext<WidgetForm | null>(null);

export function useWidgetForm(): WidgetForm {
  const form = useContext(WidgetFormContext);
  if (!form) throw new Error('Only a widget shows this component.');
  return form;
}

/** Pressing one node, with its own failure. */
export function useActivation(node: WidgetNode) {
  const { activate } = useWidgetForm();
  const [error, setError] = useState<string | null>(null);
  const [pressed, setPressed] = useState<'self' | 'confirm' | 'cancel' | null>(null);

  const press = async (control?: 'confirm' | 'cancel') => {
    setError(null);
    setPressed(control ?? 'self');
    setError(await activate(node, control));
    setPressed(null);
  };
  return { error, pressed, press };
}
