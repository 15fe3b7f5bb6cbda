import { createContext, useContext, useId } from 'react';
import type { WidgetNode } from '../../../engine/records/types';
import type { WidgetValues } from './widgetProps';

type Control = 'self' | 'confirm' | 'cancel';

export interface WidgetForm {
  values: WidgetValues;
  /** A send is on its way, or the engine has taken an answer. */
  isDisabled: boolean;
  setValue(name: string, value: string | boolean | string[]): void;
  /** Does what the node stands for. `id` tells the pressed one from the others. */
  activate(id: string, node: WidgetNode, control: Control): Promise<void>;
  /** The last press: what is on its way, or why it failed. */
  last: { id: string; running: string | null; error: string | null };
}

export const WidgetFormContext = createContext<WidgetForm | null>(null);

export function useWidgetForm(): WidgetForm {
  const form = useContext(WidgetFormContext);
  if (!form) throw new Error('Only a widget shows this component.');
  return form;
}

/** Pressing one node, with its own failure. */
export function useActivation(node: WidgetNode) {
  const { activate, last } = useWidgetForm();
  const id = useId();
  const { running, error } = last.id === id ? last : { running: null, error: null };
  const press = (control: Control = 'self') => activate(id, node, control);
  return { error, pressed: running, press };
}
