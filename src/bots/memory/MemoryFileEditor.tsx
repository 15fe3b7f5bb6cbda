/*
 * Lets the user edit one memory note and save it with a button or a shortcut. The hook
 * useMemoryFile owns the text, the saving and the conflict state; this component only draws them
 * and passes events back. If the hook reports a conflict, the server's text appears below the
 * editor with a choice between taking it and overwriting it.
 */
import type { KeyboardEvent } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { Panel } from '../../shell/kit/Panel';
import { Pill } from '../../shell/kit/Pill';
import { ServerVersion } from '../../shell/kit/ServerVersion';
import { Spinner } from '../../shell/kit/Spinner';
import { useFocusAfterBusy } from '../../shell/kit/useFocusAfterBusy';
import { StatusLine } from './StatusLine';
import { useMemoryFile } from './useMemoryFile';

interface MemoryFileEditorProps {
  botId: string;
  path: string;
  /**
   * Shown while the text is empty, for instance as an example for a new note.
   */
  placeholder?: string;
  onSaved: () => void;
}

/**
 * Edits the Markdown text of a note. Use the note's path as the React key, so that each note gets
 * a new editor.
 */
export function MemoryFileEditor({ botId, path, placeholder, onSaved }: MemoryFileEditorProps) {
  const { t } = useI18n();
  const note = useMemoryFile({ botId, path, onSaved });
  const { file, text, status, conflict, isSaving, isUnsaved } = note;
  // The container has a tabIndex of -1, so that a script can focus it although Tab skips it. The
  // save button is disabled during a save and cannot keep the focus reliably.
  const container = useFocusAfterBusy(isSaving);
  const onKeyDown = (event: KeyboardEvent) => {
    // Accepts Cmd+S and Ctrl+S. The key is lowercased because Caps Lock turns it into 'S'.
    if (event.key.toLowerCase() !== 's' || !(event.metaKey || event.ctrlKey)) return;
    // Keeps the browser from opening its own dialog for saving the page.
    event.preventDefault();
    void note.save();
  };
  return (
    <div ref={container} className="mem590-editor" data-mem590-editor={path} tabIndex={-1}>
      <div className="mem590-editor__head">
        <code>{path}</code>
        {file?.exists === false && <Pill tone="muted">{t('новый файл')}</Pill>}
        {isUnsaved && <Pill tone="warning">{t('не сохранено')}</Pill>}
      </div>
      <Panel loading={!file && t('Читаем память')} error={note.readError} onRetry={note.reload}>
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
        <div className="mem590-editor__foot" data-pinned="">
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
          <ServerVersion
            className="mem590-conflict"
            data-mem590-conflict=""
            text={conflict.text}
            isBusy={isSaving}
            onTake={note.acceptServerVersion}
            onOverwrite={note.overwrite}
          />
        )}
      </Panel>
    </div>
  );
}
