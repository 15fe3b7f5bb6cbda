/** Message tools that do not fit into the toolbar on phones. */
export interface MessageOverflowTools {
  /**
   * A selector instead of the element, so the button is looked up again when it is pressed and may
   * have been rendered anew by then.
   */
  bookmark?: { selector: string; isSaved: boolean };
  fork?: { selector: string };
}

export function findMessageOverflowTools(messageId: string): MessageOverflowTools {
  // Escaping keeps quotes or backslashes in an id from breaking the selector.
  const row = `[data-message-tools-r17c="${CSS.escape(messageId)}"]`;
  const bookmark = `${row} [data-bookmark-seq69]`;
  const fork = `${row} [data-fork-seq65]`;
  // Undefined without a button and null without the attribute; both leave the bookmark out, while
  // "false" lists it as not saved.
  const saved = document.querySelector(bookmark)?.getAttribute('aria-pressed');
  return {
    ...(saved != null && { bookmark: { selector: bookmark, isSaved: saved === 'true' } }),
    ...(document.querySelector(fork) && { fork: { selector: fork } }),
  };
}
