type Field = HTMLInputElement | HTMLTextAreaElement;

const typed =
  'textarea, input:not([type="checkbox"], [type="radio"], [type="range"], [type="file"], [type="search"])';

/** Follows what is typed into the forms of a page, to tell whether any of it is still unsaved. */
export function watchTyping(page: Document) {
  const before = new Map<Field, string>();
  const sent = new Set<HTMLFormElement>();
  const stopper = new AbortController();
  const listen = (type: string, notice: (target: HTMLElement) => void) =>
    page.addEventListener(type, ({ target }) => notice(target as HTMLElement), {
      capture: true,
      signal: stopper.signal,
    });

  listen('focusin', (target) => {
    const field = target as Field;
    if (field.matches(typed) && field.form && !before.has(field)) before.set(field, field.value);
  });
  listen('input', (target) => {
    const { form } = target as Field;
    if (form) sent.delete(form);
  });
  listen('submit', (form) => sent.add(form as HTMLFormElement));

  // A form that could not be saved says so.
  const isSaved = (form: HTMLFormElement | null) =>
    form !== null && sent.has(form) && form.querySelector('[role="alert"]') === null;
  return {
    hasUnsaved: () =>
      [...before].some(
        ([field, value]) => field.isConnected && field.value !== value && !isSaved(field.form),
      ),
    stop: () => stopper.abort(),
  };
}
