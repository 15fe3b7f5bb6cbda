import { FileUp } from 'lucide-react';
import { useI18n } from '../../i18n/I18nProvider';
import { uiLocale } from '../../i18n/translate';
import { Button } from '../../shell/kit/Button';
import { FilePicker } from '../../shell/kit/FilePicker';
import { ProgressBar } from '../../shell/kit/ProgressBar';
import { reveal } from '../../shell/kit/reveal';
import { TextArea } from '../../shell/kit/TextArea';
import { PromptToCopy } from './PromptToCopy';
import { findPlatform } from './platforms';
import { useExportDrop } from './useExportDrop';
import type { Hub } from './useHub';
import './SourceStep.css';

/** Accepts the export of the selected platform as a file, a folder or a text. */
export function SourceStep({ hub }: { hub: Hub }) {
  const { t } = useI18n();
  const isBusy = hub.running !== null;
  const { text, fileName } = hub.input;
  const openFile = (file: File | Promise<File>) => {
    if (!isBusy) void hub.open({ file });
  };
  const drop = useExportDrop(openFile, () => hub.open({}));
  const source = findPlatform(hub.platform);
  if (!source) return null;
  const { title, accept, dropTitle, dropHint, prompt, acceptsText } = source;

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
