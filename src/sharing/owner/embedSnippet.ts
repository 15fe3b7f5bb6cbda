import { escapeHtml } from '../../content/markdown/copy/escapeHtml';
import { publicOrigin } from '../../engine/client/addresses';
import { translate } from '../../i18n/translate';

/** Returns the HTML of a link to a showcase listing, for the owner's website. */
export function embedSnippet(slug: string, creatorId: string | null): string {
  const encode = encodeURIComponent;
  const address = `${publicOrigin()}/bots/${encode(slug)}${creatorId ? `?ref=${encode(creatorId)}` : ''}`;
  const text = escapeHtml(translate('Попробовать в Tolva →'));
  return `<a href="${escapeHtml(address)}" target="_blank" rel="noopener">${text}</a>`;
}
