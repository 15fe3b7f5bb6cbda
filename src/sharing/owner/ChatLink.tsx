/*
 * Renders a button that copies the chat link and then reports the outcome. If copying worked, a
 * status line says so. If it failed, a field with the link appears, so that it can be copied by
 * hand.
 */
import { Check, Link } from 'lucide-react';
import { useId, useState } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { LinkField } from '../../shell/kit/LinkField';
import { copyLink } from '../copyLink';

/** A link that opens this chat on the owner's other devices. Other people cannot open it. */
export function ChatLink({ url }: { url: string }) {
  const { t } = useI18n();
  // Ties the note below to the button, so that a screen reader reads it as the button's
  // description.
  const noteId = useId();
  // Null means that nothing has been copied yet. The field for copying by hand therefore tests for
  // false exactly, since a plain negation would show it before the first click.
  const [isCopied, setIsCopied] = useState<boolean | null>(null);
  return (
    <div className="share-chat-link" data-r19g-chat-link="">
      <Button
        data-r19g-copy-chat-link=""
        aria-describedby={noteId}
        onClick={async () => setIsCopied(await copyLink(url))}
      >
        <Link size={16} aria-hidden="true" />
        {t('Скопировать ссылку на чат')}
      </Button>
      {isCopied && (
        <span role="status" data-r19g-chat-link-status="ok">
          <Check size={16} aria-hidden="true" />
          {t('Ссылка скопирована')}
        </span>
      )}
      {isCopied === false && (
        <LinkField aria-label={t('Ссылка на чат')} url={url} data-r19g-chat-link-status="manual" />
      )}
      <small id={noteId}>{t('Для ваших устройств: никому другому она этот чат не откроет.')}</small>
    </div>
  );
}
