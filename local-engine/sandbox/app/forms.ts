type Submitter = HTMLButtonElement | HTMLInputElement;

const submitButton =
  'button:not([type=button], [type=reset]), input[type=submit], input[type=image]';

/**
 * A frame that may send no forms does not even tell its scripts that one was submitted, and most
 * apps wait for just that. So the event is made here; nothing ever leaves the page.
 */
export function playForms(): void {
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
    // With a button the browser clicks it by itself.
    if (field.form.querySelector(submitButton)) return;
    event.preventDefault();
    submit(field.form);
  });
}
