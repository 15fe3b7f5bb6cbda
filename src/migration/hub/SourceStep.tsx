/*
 * Takes the export of the chosen platform and passes it to the hub, which holds the input, the
 * running state and the number of messages read. Files from the picker and from drag and drop go
 * through the same openFile function, while pasted text is sent with its own button. What is
 * offered depends on the platform entry: a prompt to copy, a text field, or just the drop area.
 * While the hub is busy, the progress is shown below.
 */
import { Check, Copy, FileUp } from 'lucide-react';
import { useCopy } from '../../content/useCopy';
import { useI18n } from '../../i18n/I18nProvider';
import { uiLocale } from '../../i18n/translate';
import { Button } from '../../shell/kit/Button';
import { FilePicker } from '../../shell/kit/FilePicker';
import { ProgressBar } from '../../shell/kit/ProgressBar';
import { reveal } from '../../shell/kit/reveal';
import { TextArea } from '../../shell/kit/TextArea';
import { useExportDrop } from './ExportDropZone';
import { findPlatform, type MigrationPlatform } from './platforms';
import type { Hub } from './useHub';
import './SourceStep.css';

/**
 * A prompt for the user to copy. The other assistant answers it with a description of its agent,
 * which can then be imported.
 */
function PromptToCopy({ copy: label, hint, note }: NonNullable<MigrationPlatform['prompt']>) {
  const { t } = useI18n();
  // The label arrives under the prop name copy, so it is renamed to label to leave that name for
  // the function from useCopy. While isCopied is true, both the icon and the label change.
  const { isCopied, copy } = useCopy();
  return (
    <div className="seq82-prompt">
      <p>{t(hint)}</p>
      <Button data-r20a-autofocus="" onClick={() => copy(t('mig.prompt_text'))}>
        {isCopied ? <Check aria-hidden="true" /> : <Copy aria-hidden="true" />}
        {t(isCopied ? 'mig.copied' : label)}
      </Button>
      {note && <small>{t(note)}</small>}
    </div>
  );
}

/** Accepts the export of the selected platform as a file, a folder or a text. */
export function SourceStep({ hub }: { hub: Hub }) {
  const { t } = useI18n();
  // Any running action of the hub counts as busy, not just the reading of a file.
  const isBusy = hub.running !== null;
  const { text, fileName } = hub.input;
  // The picker is disabled while the hub is busy, but a drop can still arrive then, so the check
  // is needed here too. The file may also be a promise, which is passed on to the hub without
  // waiting for it.
  const openFile = (file: File | Promise<File>) => {
    if (!isBusy) void hub.open({ file });
  };
  const drop = useExportDrop(openFile, () => hub.open({}));
  const source = findPlatform(hub.platform);
  // This return has to stay below the hooks, since React needs them to run in the same order on
  // each render.
  if (!source) return null;
  const { title, accept, dropTitle, dropHint, prompt, acceptsText } = source;

  // The drop handlers sit on the whole section, so a file can also be dropped beside the box,
  // although just the box is highlighted. The text is trimmed to decide whether the button is
  // enabled, but the hub receives it as typed.
  return (
    <section className="seq82-source" {...drop.handlers}>
      <h2>
        {t(title)} · {t('mig.src_title')}
      </h2>
      {prompt && <PromptToCopy {...prompt} />}
      <div className={drop.isDragged ? 'seq82-drop is-drag' : 'seq82-drop'}>
        <FileUp aria-hidden="true" />
        <h3>{t(dropTitle)}</h3>
        <p>{t(dropHint)}</p>
        <small className="seq82-drop__folder">
          {t('Подойдёт и распакованная папка: из неё читается только текст.')}
        </small>
        <FilePicker
          label={t('mig.choose_file')}
          accept={accept}
          variant="primary"
          disabled={isBusy}
          data-r20a-autofocus=""
          onFile={openFile}
        />
        {fileName && <small>{t('mig.file_picked', { value0: fileName })}</small>}
      </div>
      {acceptsText && (
        <div className="seq82-paste">
          <TextArea
            label={t(prompt ? 'mig.paste_ph' : 'mig.or_paste')}
            placeholder={t('mig.paste_ph')}
            rows={prompt ? 6 : 4}
            spellCheck={false}
            autoComplete="off"
            data-1p-ignore=""
            data-lpignore="true"
            value={text}
            onChange={({ target }) => hub.changeText(target.value)}
          />
          <Button disabled={isBusy || text.trim() === ''} onClick={() => hub.open({ text })}>
            {t('mig.check')}
          </Button>
        </div>
      )}
      {isBusy && (
        <div ref={reveal} className="seq82-reading">
          <ProgressBar
            label={t('mig.reading')}
            note={t('Прочитано сообщений: {value0}', {
              value0: hub.messagesRead.toLocaleString(uiLocale()),
            })}
          />
          <p role="status">{t('mig.reading')}</p>
        </div>
      )}
    </section>
  );
}
