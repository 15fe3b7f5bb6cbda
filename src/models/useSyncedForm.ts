import { useState } from 'react';

/**
 * A form that starts with the engine's values. If the configuration is reloaded, unsaved input
 * stays unless the values of this form have changed in the engine.
 */
export function useSyncedForm<Form extends object>(savedValues: Form) {
  const text = JSON.stringify(savedValues);
  const [state, setState] = useState({ text, form: savedValues, isSaved: false });
  if (state.text !== text) setState({ ...state, text, form: savedValues });
  const { form } = state.text === text ? state : { form: savedValues };
  return {
    form,
    /** True after saving, until the next change. */
    isSaved: state.isSaved,
    edit: (change: Partial<Form>) =>
      setState((now) => ({ ...now, form: { ...now.form, ...change }, isSaved: false })),
    /** After saving, the form starts again with the engine's values. */
    setSaved: (isSaved: boolean) =>
      setState((now) => ({ ...now, text: isSaved ? '' : now.text, isSaved })),
  };
}
