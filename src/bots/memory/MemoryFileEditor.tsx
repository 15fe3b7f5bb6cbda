import { type KeyboardEvent, useEffect, useRef } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { Panel } from '../../shell/kit/Panel';
import { Pill } from '../../shell/kit/Pill';
import { Spinner } from '../../shell/kit/Spinner';
import { useFocusAfterBusy } from '../../shell/kit/useFocusAfterBusy';
import { StatusLine } from './StatusLine';
import { type OtherVersion, useMemoryFile } from './useMemoryFile';

interface MemoryFileEditorProps {
  botId: string;
  path: string;
  /** An example, while nothing stands there. */
  placeholder?: string;
  onSaved: () => void;
}

/** One note as its plain text. Give it the path as its key. */
export function MemoryFileEditor({ botId, path, placeholder, onSaved }: MemoryFileEditorProps) {
  const { t } = useI18n();
  const note = useMemoryFile({ botId, path, onSaved });
  const { file, text, status, conflict, isSaving, isUnsaved } = note;
  const frame = useFocusAfterBusy(isSaving);
  const onKeyDown = (event: KeyboardEvent) => {
    if (event.key.toLowerCase() !== 's' || !(event.metaKey || event.ctrlKey)) return;
    event.preventDefault();
    void note.save();
  };
  return (
    <div ref={frame} className="mem590-editor" data-mem590-editor={path} tabIndex={-1}>
      <div className="mem590-editor__head">
        <code>{path}</code>
        {file?.exists === false && <Pill tone="muted">{t('новый файл')}</Pill>}
        {isUnsaved && <Pill tone="warning">{t('не сохранено')}</Pill>}
      </div>
      <Panel loading={!file && t('Читаем память')} error={note.readError} onRetry={note.readAgain}>
        <textarea
          className="text-input"
          data-mem590-text=""
          aria-label={t('Текст файла {value0}', { value0: path })}
          placeholder={placeholder}
          spellCheck={false}
          value={text}
          onChange={(event) => note.edit(event.target.value)}
          onKeyDown={onKeyDown}
        />
        <div className="mem590-editor__foot">
          <Button
            variant="primary"
            disabled={!isUnsaved || isSaving}
            data-mem590-save=""
            onClick={note.save}
          >
            {isSaving && <Spinner />}
            {t('Сохранить')}
          </Button>
          <StatusLine status={status} />
        </div>
        {conflict && (
          <Conflict
            other={conflict}
            isBusy={isSaving}
            onTake={note.takeOther}
            onOverwrite={note.overwrite}
          />
        )}
      </Panel>
    </div>
  );
}

const LONGEST_SHOWN = 20_000;

interface ConflictProps {
  other: OtherVersion;
  isBusy: boolean;
  onTake: () => void;
  onOverwrite: () => void;
}

/** Shows what somebody else has written, below the user's own text. */
function Conflict({ other, isBusy, onTake, onOverwrite }: ConflictProps) {
  const { t } = useI18n();
  const title = t('Версия на сервере');
  const frame = useRef<HTMLElement>(null);
  useEffect(() => {
    frame.current?.scrollIntoView?.({ block: 'nearest' });
  }, []);
  return (
    <section ref={frame} className="mem590-conflict" aria-label={title} data-mem590-conflict="">
      <h3>{title}</h3>
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: it scrolls, which the keyboard must reach */}
      <pre tabIndex={0}>{other.text.slice(0, LONGEST_SHOWN)}</pre>
      <div className="mem590-actions">
        <Button size="sm" disabled={isBusy} onClick={onTake}>
          {t('Взять версию с сервера')}
        </Button>
        <Button size="sm" disabled={isBusy} data-mem590-overwrite="" onClick={onOverwrite}>
          {t('Сохранить мою поверх')}
        </Button>
      </div>
    </section>
  );
}
