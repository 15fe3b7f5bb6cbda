/*
 * Shows a file link as a button that opens the file and reports a failure beside it. A click moves
 * the state from `ready` to `opening`, then back to `ready` or on to `failed`; a failed button can
 * be clicked again.
 */
import { File, FileText, Image } from 'lucide-react';
import { type MouseEvent, useState } from 'react';
import type { FileLink, FileLinkContext } from '../../content';
import { IMAGE_EXT_RE, TEXT_EXT_RE } from '../../content/markdown/links/imageFileLinks';
import { useI18n } from '../../i18n/I18nProvider';
import { Spinner } from '../../shell/kit/Spinner';
import { openChatFileLink } from './files/openChatFileLink';
import { keepTextFieldFocus } from './keepTextFieldFocus';
import './FileButton.css';

export interface FileChipProps {
  context: FileLinkContext;
  link: FileLink;
}

/**
 * The image test comes first, so a path that matches both patterns gets the image icon.
 */
function getFileIcon(path: string) {
  if (IMAGE_EXT_RE.test(path)) return Image;
  return TEXT_EXT_RE.test(path) ? FileText : File;
}

/** Opens a file that a message text links to. */
export function FileButton({ context, link }: FileChipProps) {
  const { t } = useI18n();
  const [state, setState] = useState<'ready' | 'opening' | 'failed'>('ready');
  const Icon = getFileIcon(link.path);
  const hasFailed = state === 'failed';
  const failure = t('Файл не открылся — попробуй ещё раз');

  async function open(event: MouseEvent) {
    // Marks the click as handled; the lightbox listener on the document ignores such clicks.
    event.preventDefault();
    // The button is only marked busy, not disabled, so a second click while the file opens ends
    // here.
    if (state === 'opening') return;
    // Also removes the message of an earlier failure.
    setState('opening');
    try {
      await openChatFileLink(context, link);
      setState('ready');
    } catch {
      setState('failed');
    }
  }

  return (
    <>
      <button
        type="button"
        className={hasFailed ? 'file-chip-seq55 is-failed' : 'file-chip-seq55'}
        data-file-chip-seq55=""
        title={hasFailed ? failure : link.name}
        aria-busy={state === 'opening'}
        onMouseDown={keepTextFieldFocus}
        onClick={open}
      >
        {state === 'opening' ? <Spinner /> : <Icon aria-hidden="true" />}
        {link.name}
      </button>
      {hasFailed && (
        <span className="file-chip-failure" role="alert">
          {' '}
          {failure}
        </span>
      )}
    </>
  );
}
