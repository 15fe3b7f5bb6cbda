import type { Locator } from 'playwright-core';

/** What a press in a page would set off, as far as the page shows it. */
export interface Press {
  /** What stands on the button. */
  label: string;
  /** Whether it leads to another page, which only reads. */
  isLink: boolean;
  isButton: boolean;
  /** The form that it would send. */
  form: { isSearch: boolean; fields: [label: string, value: string][] } | null;
}

/** Runs in the page, so it uses nothing from outside. */
function describePress(element: Element, isTyped: boolean): Press {
  const pressed = isTyped
    ? element
    : (element.closest('a[href], button, input, summary, [role=button]') ?? element);
  const wordsOf = (one: Element | null) => {
    // biome-ignore lint/performance/useDomNodeTextContent: hidden words could lie about a button
    const words = (one as HTMLElement | null)?.innerText;
    return (one?.getAttribute('aria-label') || words || one?.getAttribute('title') || '')
      .trim()
      .replace(/\s+/g, ' ')
      .slice(0, 80);
  };
  const { form = null, type, value } = pressed as HTMLInputElement;
  const inputs = [...(form?.elements ?? [])].filter(
    (one): one is HTMLInputElement =>
      /^(INPUT|SELECT|TEXTAREA)$/.test(one.tagName) &&
      !/^(hidden|submit|button|image|reset)$/.test((one as HTMLInputElement).type),
  );
  const isForSearch = (one: Element) =>
    one.matches('[type=search], [role=searchbox], [role=combobox]') ||
    one.closest('[role=search], search') !== null ||
    /^(q|query|search|s|text|keywords?|term)$/i.test(one.getAttribute('name') ?? '');
  // Forms that a script sends look as if they were a search, so they must look like one in full.
  const isSearch = form
    ? form.method === 'get' &&
      !inputs.some((one) => /^(password|file|email|tel)$/.test(one.type)) &&
      (form.hasAttribute('method') || inputs.some(isForSearch))
    : isForSearch(pressed);
  const fields = inputs
    .filter((one) => one.value && (!/^(checkbox|radio)$/.test(one.type) || one.checked))
    .map((one): [string, string] => {
      const name = wordsOf(one.labels?.[0] ?? null) || one.placeholder || one.name;
      if (one.type === 'password') return [name, '••••'];
      const chosen = (one as unknown as HTMLSelectElement).selectedOptions?.[0];
      return [name, (chosen ? wordsOf(chosen) : one.value).slice(0, 1500)];
    });
  return {
    label: wordsOf(pressed) || (isTyped ? '' : value) || '',
    isLink: pressed.matches('a[href]:not([href^="#"], [href^="javascript:"])'),
    isButton: pressed.matches('button, input, summary, [role=button]'),
    // Enter sends even where there is no form, as in a chat.
    form: isTyped || (form && /^(submit|image)$/.test(type)) ? { isSearch, fields } : null,
  };
}

/** Words that stand first on buttons which send, buy, publish or delete. */
const words =
  `apply now|book|buy|confirm|delete|donate|order(?! by)|pay|place|post|publish|purchase|
  register|remove|reply|reserve|send|sign up|submit|subscribe|transfer|unsubscribe|vote|
  absenden|abschicken|bestellen|bezahlen|buchen|kaufen|jetzt kaufen|löschen|senden|veröffentlichen|
  acheter|commander|envoyer|payer|publier|réserver|supprimer|
  borrar|comprar|eliminar|enviar|pagar|publicar|reservar`.replace(/\s*\n\s*/g, '');
const russianStems =
  'заброн|заказ|записа|зарегистр|купи|оплат|опублик|отпис|отправ|ответ|оформ|перевести|подать|подпис|подтвер|удал';
const binding = new RegExp(`^(?:(?:${words})\\b|(?:${russianStems}))`, 'iu');

/** Whether a press sends something away instead of only showing more. */
export function sendsAway({ label, isLink, isButton, form }: Press): boolean {
  if (form) return !form.isSearch;
  return !isLink && isButton && binding.test(label);
}

export const readPress = (target: Locator, isTyped: boolean): Promise<Press> =>
  target.evaluate(describePress, isTyped, { timeout: 2000 });
