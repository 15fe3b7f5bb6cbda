/** In bytes. The client rejects larger pages. */
const MAX_SNAPSHOT_SIZE = 3_000_000;

/** Returns the current document as HTML, without scripts and with canvases as pictures. */
export function takeSnapshot(): string {
  const root = document.documentElement;
  const copy = root.cloneNode(true) as HTMLElement;
  // Pairs live elements with their copies by position, so each loop can write into the copy what
  // only the live element knows.
  const pairs = <T extends Element>(selector: string): [T, T][] => {
    const copies = copy.querySelectorAll<T>(selector);
    return [...root.querySelectorAll<T>(selector)].map((one, index) => [one, copies[index] as T]);
  };
  for (const [canvas, twin] of pairs<HTMLCanvasElement>('canvas')) {
    const picture = document.createElement('img');
    // Keeps `id`, `class` and size, so that the page's styles still match the picture.
    for (const { name, value } of twin.attributes) picture.setAttribute(name, value);
    picture.src = canvas.toDataURL();
    twin.replaceWith(picture);
  }
  for (const [field, twin] of pairs<HTMLInputElement>('input')) {
    // `outerHTML` writes attributes, not current values, so typed text has to become an attribute.
    // A password stays out of the copy.
    if (field.type !== 'password') twin.setAttribute('value', field.value);
    twin.toggleAttribute('checked', field.checked);
  }
  for (const [field, twin] of pairs<HTMLTextAreaElement>('textarea'))
    twin.textContent = field.value;
  for (const [option, twin] of pairs<HTMLOptionElement>('option')) {
    twin.toggleAttribute('selected', option.selected);
  }
  for (const [link, twin] of pairs<HTMLLinkElement>('link[rel=stylesheet]')) {
    const style = document.createElement('style');
    // Takes the rules from the loaded sheet, so the copy needs no request for it. Without a sheet
    // the style is empty.
    style.textContent = [...(link.sheet?.cssRules ?? [])].map((rule) => rule.cssText).join('\n');
    twin.replaceWith(style);
  }
  for (const unwanted of copy.querySelectorAll('script, tolva-pick')) unwanted.remove();
  const html = `<!doctype html>\n${copy.outerHTML}`;
  // `Blob` counts UTF-8 bytes: an `é` counts as two here but as one in `html.length`.
  if (new Blob([html]).size > MAX_SNAPSHOT_SIZE) throw new Error('The page is too large to copy.');
  return html;
}
