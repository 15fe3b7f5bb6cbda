type Submitter = HTMLButtonElement | HTMLInputElement;

const submitButton =
  'button:not([type=button], [type=reset]), input[type=submit], input[type=image]';

/**
 * In a sandboxed frame that may not send forms, browsers do not even fire the `submit` event, but
 * most apps only need that event. So it is created here, and no form data ever leaves the page.
 */
export function emulateForms(): void {
  function submit(form: HTMLFormElement, submitter: Submitter | null = null): void {
    const isChecked = !form.noValidate && !submitter?.formNoValidate;
    if (isChecked && !form.reportValidity()) return;
    const event = new SubmitEvent('submit', { bubbles: true, cancelable: true, submitter });
    if (!form.dispatchEvent(event) || form.getAttribute('method') !== 'dialog') return;
    form.closest('dialog')?.close(submitter?.value);
  }

  HTMLFormElement.prototype.requestSubmit = function (submitter) {
    submit(this, submitter as Submitter | null);
  };
  window.addEventListener('click', (event) => {
    const button = (event.target as Element).closest?.<Submitter>(submitButton);
    if (event.defaultPrevented || !button?.form) return;
    event.preventDefault();
    submit(button.form, button);
  });
  window.addEventListener('keydown', (event) => {
    const field = event.target;
    if (event.key !== 'Enter' || event.defaultPrevented || event.isComposing) return;
    if (!(field instanceof HTMLInputElement) || !field.form) return;
    // If the form has a submit button, the browser clicks it on Enter.
    if (field.form.querySelector(submitButton)) return;
    event.preventDefault();
    submit(field.form);
  });
}
