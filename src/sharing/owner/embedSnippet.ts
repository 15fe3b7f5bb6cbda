import { escapeHtml } from '../../content/markdown/copy/escapeHtml';
import { publicOrigin } from '../../engine/client/addresses';
import { translate } from '../../i18n/translate';

/** A link to a bot of the showcase, for the owner's own website. */
export function embedSnippet(slug: string, creatorId: string | null): string {
  const part = encodeURIComponent;
  const address = `${publicOrigin()}/bots/${part(slug)}${creatorId ? `?ref=${part(creatorId)}` : ''}`;
  const text = escapeHtml(translate('Попробовать в Tolva →'));
  return `<a href="${escapeHtml(address)}" target="_blank" rel="noopener">${text}</a>`;
}
