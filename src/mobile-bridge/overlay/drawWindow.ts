/*
 * Builds the overlay's opening button and its dialog from the values passed in, and keeps no state
 * of its own. Controls report back through callbacks: tabs and language buttons send the fields to
 * change to `onChange`, and the ways to close call `onClose`. The caller has to put the returned
 * elements on the page and open the dialog, since nothing here does so.
 */
import { draw, drawBadge, drawButton } from './draw';
import { drawLegalTab, type LegalDocument } from './legalTab';
import { drawServerTab, type ServerTab } from './serverTab';
import { I18N, type Language } from './texts';

/** What the window shows. */
export interface View {
  language: Language;
  tab: 'server' | 'about';
  legal: LegalDocument;
  banner: { tone: 'ok' | 'err'; text: string } | null;
}

interface WindowParts extends Omit<ServerTab, 'texts'> {
  view: View;
  /**
   * Decides only whether the Close button is drawn. A click on the backdrop and the cancel event
   * call `onClose` either way, so `onClose` itself has to refuse when closing is not allowed.
   */
  canClose: boolean;
  onChange: (view: Partial<View>) => void;
  onClose: () => void;
}

export function drawPill(language: Language, open: () => void): HTMLElement {
  const texts = I18N[language];
  return draw(
    'button',
    'tm1-pill',
    { type: 'button', ariaLabel: texts.modalTitle, onclick: open },
    drawBadge(),
    draw('span', 'tm1-pill__brand', {}, texts.pillLabel),
    draw('span', 'tm1-pill__lang', {}, language.toUpperCase()),
  );
}

function drawTopBar({ view: { language, tab }, onChange }: WindowParts): HTMLElement {
  const texts = I18N[language];
  const tabButton = (name: View['tab'], label: string) =>
    drawButton('tm1-tab', label, () => onChange({ tab: name, banner: null }), tab === name);
  const languageButton = (name: Language) => {
    const choose = () => onChange({ language: name });
    return drawButton('tm1-lang__btn', name.toUpperCase(), choose, language === name);
  };
  const tabs = [tabButton('server', texts.tabServer), tabButton('about', texts.tabAbout)];
  return draw(
    'div',
    'tm1-topbar',
    {},
    draw('div', 'tm1-tabs', {}, ...tabs),
    draw('div', 'tm1-lang', {}, languageButton('en'), languageButton('ru')),
  );
}

export function drawWindow(parts: WindowParts): HTMLDialogElement {
  const { view, canClose, onChange, onClose } = parts;
  const { tab, legal, banner } = view;
  const texts = I18N[view.language];
  const modal = draw(
    'div',
    'tm1-modal',
    {},
    draw(
      'div',
      'tm1-header',
      {},
      draw('h2', 'tm1-header__title', {}, drawBadge(), texts.modalTitle),
      canClose && drawButton('tm1-btn tm1-btn--ghost', texts.close, onClose),
    ),
    drawTopBar(parts),
    banner && draw('p', `tm1-banner tm1-banner--${banner.tone}`, { role: 'status' }, banner.text),
    tab === 'server'
      ? drawServerTab({ ...parts, texts })
      : drawLegalTab(texts, legal, (name) => onChange({ legal: name })),
  );
  const backdrop = draw(
    'dialog',
    'tm1-backdrop',
    {
      ariaLabel: texts.modalTitle,
      // Clicks inside the window bubble up to the dialog with an inner element as their target, so
      // only a click on the dialog element itself calls `onClose`.
      onclick: ({ target }) => void (target === backdrop && onClose()),
      // Its own way to close knows nothing of the state here.
      oncancel: (event) => {
        event.preventDefault();
        onClose();
      },
    },
    modal,
  );
  return backdrop;
}
