/*
 * Shows the editor for a bot's main note, below a line on how much of the note goes into each
 * conversation.
 */
import { MAIN_NOTE } from '../../engine/memoryPaths';
import { useI18n } from '../../i18n/I18nProvider';
import { MemoryFileEditor } from './MemoryFileEditor';
import type { NoteTabProps } from './NotePicker';

/**
 * Rounds to whole kilobytes of 1024 bytes: 1536 bytes give 2, and 400 bytes give 0.
 */
const toKilobytes = (bytes: number) => Math.round(bytes / 1024);

/** The main note, with the amount of its text that is part of every conversation. */
export function IndexTab({ botId, listing, onSaved }: NoteTabProps) {
  const { t } = useI18n();
  // Missing until the listing has arrived. The line with the limits is then left out, while the
  // editor is shown regardless.
  const index = listing?.index;
  return (
    <>
      <p className="mem590-quiet">
        {t(
          'Бот читает это перед каждым ответом. Он сам записывает сюда факты из разговора, по одному в строке; их можно добавлять и менять.',
        )}
      </p>
      {index && (
        <p className="mem590-limit" data-mem590-limit="">
          {t('{value0} из {value1} строк · {value2} из {value3} КБ попадают в каждый разговор', {
            value0: index.lines,
            value1: index.maxLines,
            value2: toKilobytes(index.bytes),
            value3: toKilobytes(index.maxBytes),
          })}
        </p>
      )}
      <MemoryFileEditor
        botId={botId}
        path={MAIN_NOTE}
        placeholder={t('Например:\n- Я люблю чай')}
        onSaved={onSaved}
      />
    </>
  );
}
