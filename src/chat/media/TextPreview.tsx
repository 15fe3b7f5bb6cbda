/*
 * Shows a text file in a modal, as formatted Markdown if its name ends in `.md` in any letter case
 * and as preformatted text otherwise. The button runs the download function that the preview
 * carries.
 */
import { Download } from 'lucide-react';
import { MessageMarkdown } from '../../content/markdown/MessageMarkdown';
import { useI18n } from '../../i18n/I18nProvider';
import { AppModal } from '../../shell/kit/AppModal';
import { Button } from '../../shell/kit/Button';
import type { FilePreview } from './files/filePreview';
import './TextPreview.css';

/**
 * Narrowed to the text kind, so `text` is present and the dialog needs no branch for images or
 * other files.
 */
export type ShownText = Extract<FilePreview, { kind: 'text' }>;

/** A text file to read without leaving the chat. */
export function TextPreview({ file, onClose }: { file: ShownText; onClose: () => void }) {
  const { t } = useI18n();
  const { name, text, download } = file;
  return (
    <AppModal title={name} className="text-preview" onClose={onClose}>
      <div className="text-preview__words">
        {/\.md$/i.test(name) ? <MessageMarkdown text={text} /> : <pre>{text}</pre>}
      </div>
      <Button onClick={download}>
        <Download aria-hidden />
        {t('Скачать {value0}', { value0: name })}
      </Button>
    </AppModal>
  );
}
