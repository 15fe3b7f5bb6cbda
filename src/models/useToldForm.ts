import { useState } from 'react';

/**
 * A form that begins with what the engine has told. Other cards reload the same configuration: what
 * is typed stays until the engine tells something else, or until the form is asked to begin anew.
 */
export function useToldForm<Form extends object>(told: Form) {
  const text = JSON.stringify(told);
  const [state, setState] = useState({ text, form: told });
  if (state.text !== text) setState({ text, form: told });
  const { form } = state.text === text ? state : { form: told };
  return {
    form,
    edit: (change: Partial<Form>) =>
      setState((now) => ({ ...now, form: { ...now.form, ...change } })),
    begin: () => setState((now) => ({ ...now, text: '' })),
  };
}
