/*
 * Builds the overlay's opening button and its dialog from plain state. A window shows the `view`
 * it was built with. The tab and language buttons only report the changed fields through
 * `onChange`, so a change appears once the caller builds a new window. The elements are returned
 * unattached, and the caller must also open the dialog.
 */
import { createBadge, createButton, createElement } from './createElement';
import { createLegalTab, type LegalDocument } from './legalTab';
import { I18N, type Language } from './overlayTexts';
import { createServerTab, type ServerTabOptions } from './serverTab';

export interface OverlayView {
  language: Language;
  tab: 'server' | 'about';
  legal: LegalDocument;
  banner: { tone: 'ok' | 'err'; text: string } | null;
}

interface OverlayWindowOptions extends Omit<ServerTabOptions, 'texts'> {
  view: OverlayView;
  /**
   * Controls only the Close button. A click on the backdrop and the Escape key call `onClose`
   * anyway, so the caller decides what happens then.
   */
  canClose: boolean;
  onChange: (view: Partial<OverlayView>) => void;
  onClose: () => void;
}

export function createOverlayButton(language: Language, open: () => void): HTMLElement {
  const texts = I18N[language];
  return createElement(
    'button',
    'tm1-pill',
    { type: 'button', ariaLabel: texts.modalTitle, onclick: open },
    createBadge(),
    createElement('span', 'tm1-pill__brand', {}, texts.pillLabel),
    createElement('span', 'tm1-pill__lang', {}, language.toUpperCase()),
  );
}

function createTopBar({ view: { language, tab }, onChange }: OverlayWindowOptions): HTMLElement {
  const texts = I18N[language];
  // Clears the banner in the same change, so that a message from one tab does not appear on the
  // other. A change of language keeps the tab and the banner.
  const tabButton = (name: OverlayView['tab'], label: string) =>
    createButton('tm1-tab', label, () => onChange({ tab: name, banner: null }), tab === name);
  const languageButton = (name: Language) => {
    const choose = () => onChange({ language: name });
    return createButton('tm1-lang__btn', name.toUpperCase(), choose, language === name);
  };
  const tabs = [tabButton('server', texts.tabServer), tabButton('about', texts.tabAbout)];
  return createElement(
    'div',
    'tm1-topbar',
    {},
    createElement('div', 'tm1-tabs', {}, ...tabs),
    createElement('div', 'tm1-lang', {}, languageButton('en'), languageButton('ru')),
  );
}

export function createOverlayWindow(options: OverlayWindowOptions): HTMLDialogElement {
  const { view, canClose, onChange, onClose } = options;
  const { tab, legal, banner } = view;
  const texts = I18N[view.language];
  const modal = createElement(
    'div',
    'tm1-modal',
    {},
    createElement(
      'div',
      'tm1-header',
      {},
      createElement('h2', 'tm1-header__title', {}, createBadge(), texts.modalTitle),
      canClose && createButton('tm1-btn tm1-btn--ghost', texts.close, onClose),
    ),
    createTopBar(options),
    banner &&
      createElement('p', `tm1-banner tm1-banner--${banner.tone}`, { role: 'status' }, banner.text),
    tab === 'server'
      ? createServerTab({ ...options, texts })
      : createLegalTab(texts, legal, (name) => onChange({ legal: name })),
  );
  const backdrop = createElement(
    'dialog',
    'tm1-backdrop',
    {
      ariaLabel: texts.modalTitle,
      // Clicks inside the modal bubble up to the dialog with an inner element as `target`. Without
      // the comparison they would close the window too.
      onclick: ({ target }) => void (target === backdrop && onClose()),
      // Prevents the dialog's built-in closing, which would not update the overlay's state.
      oncancel: (event) => {
        event.preventDefault();
        onClose();
      },
    },
    modal,
  );
  return backdrop;
}
