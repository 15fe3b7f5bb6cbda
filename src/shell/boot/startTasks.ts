import { preloadMarkdown } from '../../content/markdown/loaders';

/** Marks that the page runs inside Telegram; its content belongs to the Telegram frame. */
export type TmaLaunch = object;

interface StartTasks {
  preloadMarkdown: () => void;
  detectTmaLaunch: (page: Window) => TmaLaunch | null;
  /** Takes the code of a Telegram link out of the address, or finds a stored one. */
  takeTmaLinkCode: (page: Window) => string | null;
  installBridgeDeepLinks: (page: Window) => void;
  mountLinkCompleteSeq73: (code: string) => void;
  installAutofillGuard: (page: Document) => void;
}

/**
 * What other areas do while the page starts. Those that read the address must answer at once; an
 * area that is ready puts its function in place of the `null`.
 */
export const startTasks: { [Name in keyof StartTasks]: StartTasks[Name] | null } = {
  preloadMarkdown,
  detectTmaLaunch: null,
  takeTmaLinkCode: null,
  installBridgeDeepLinks: null,
  mountLinkCompleteSeq73: null,
  installAutofillGuard: async (page) => {
    const { installAutofillGuard } = await import('../../content/forms/autofillGuard');
    installAutofillGuard(page);
  },
};
