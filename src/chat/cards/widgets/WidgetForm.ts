import { createContext, useContext, useId } from 'react';
import type { WidgetNode } from '../../../engine/records/types';
import type { WidgetValues } from './widgetProps';

type Control = 'self' | 'confirm' | 'cancel';

export interface WidgetForm {
  values: WidgetValues;
  /** The answer is being sent, or the engine has accepted it. */
  isDisabled: boolean;
  setValue(name: string, value: string | boolean | string[]): void;
  /** Like `setValue`, but the value is not kept as a draft. */
  setSecret(name: string, value: string): void;
  /** Runs the action of a node. `id` identifies the node that was clicked. */
  activate(id: string, node: WidgetNode, control: Control): Promise<void>;
  /** The last clicked node, with its running action or its error. */
  lastActivation: { id: string; running: string | null; error: string | null };
}

export const WidgetFormContext = createContext<WidgetForm | null>(null);

export function useWidgetForm(): WidgetForm {
  const form = useContext(WidgetFormContext);
  if (!form) throw new Error('useWidgetForm() works only inside a widget.');
  return form;
}

/** Runs the action of one node and returns only its own error. */
export function useNodeAction(node: WidgetNode) {
  const { activate, lastActivation } = useWidgetForm();
  const id = useId();
  const { running, error } =
    lastActivation.id === id ? lastActivation : { running: null, error: null };
  const press = (control: Control = 'self') => activate(id, node, control);
  return { error, pressed: running, press };
}
