/*
 * Finds the image files that a message text links to and shows a thumbnail for each. Every
 * thumbnail loads its own file, so one failure turns only that thumbnail into a plain file button
 * and leaves the others as they are.
 */
import { useMemo } from 'react';
import type { FileLink, FileLinkContext } from '../../content';
import { imageFileLinks } from '../../content/markdown/links/imageFileLinks';
import { useI18n } from '../../i18n/I18nProvider';
import { Spinner } from '../../shell/kit/Spinner';
import { FileButton } from './FileButton';
import { fetchMessageFileCached } from './files/messageFileCache';
import { openChatFileLink } from './files/openChatFileLink';
import { useBlobObjectUrl } from './files/useBlobObjectUrl';
import { keepTextFieldFocus } from './keepTextFieldFocus';
import './FileThumbs.css';

export interface FileThumbsProps {
  context: FileLinkContext;
  text: string;
}

function FileThumb({ context, link }: { context: FileLinkContext; link: FileLink }) {
  const { t } = useI18n();
  // `url` is empty until the file has arrived, and the button shows a spinner meanwhile. It can
  // already be clicked then.
  const { url, failed } = useBlobObjectUrl(
    async () => (await fetchMessageFileCached(context, link.path)).blob,
    link.path,
  );
  if (failed) {
    return (
      <span className="file-thumb-failed">
        <FileButton context={context} link={link} />
      </span>
    );
  }
  // The catch in the click handler keeps a failed opening from becoming an unhandled rejection.
  return (
    <button
      type="button"
      className="file-thumb-seq55"
      aria-label={t('Открыть {value0}', { value0: link.name })}
      title={link.name}
      onMouseDown={keepTextFieldFocus}
      onClick={() => openChatFileLink(context, link).catch(() => undefined)}
    >
      {url ? (
        <img src={url} alt="" />
      ) : (
        <span className="file-thumb-seq55__wait">
          <Spinner />
        </span>
      )}
    </button>
  );
}

/** Thumbnails of the image files that a text links to. */
export function FileThumbs({ context, text }: FileThumbsProps) {
  const links = useMemo(
    () => (text.includes('file://') ? imageFileLinks(text, context.attachments) : []),
    [text, context],
  );
  if (links.length === 0) return null;
  return (
    <div className="file-thumbs-seq55">
      {links.map((link) => (
        <FileThumb key={link.path} context={context} link={link} />
      ))}
    </div>
  );
}
