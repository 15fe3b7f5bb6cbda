import { useState } from 'react';

/**
 * A form that begins with what the engine has told. Other cards reload the same configuration: what
 * is typed stays until the engine tells something else, or until the form has been saved.
 */
export function useToldForm<Form extends object>(told: Form) {
  const text = JSON.stringify(told);
  const [state, setState] = useState({ text, form: told, isSaved: false });
  if (state.text !== text) setState({ ...state, text, form: told });
  const { form } = state.text === text ? state : { form: told };
  return {
    form,
    /** Nothing has been changed since. */
    isSaved: state.isSaved,
    edit: (change: Partial<Form>) =>
      setState((now) => ({ ...now, form: { ...now.form, ...change }, isSaved: false })),
    /** Once it is saved, it begins anew with what the engine tells. */
    setSaved: (isSaved: boolean) =>
      setState((now) => ({ ...now, text: isSaved ? '' : now.text, isSaved })),
  };
}
