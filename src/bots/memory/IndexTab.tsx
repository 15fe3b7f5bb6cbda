import { MAIN_NOTE } from '../../engine/memoryPaths';
import { useI18n } from '../../i18n/I18nProvider';
import { MemoryFileEditor } from './MemoryFileEditor';
import type { NotesProps } from './NoteChooser';

const inKilobytes = (bytes: number) => Math.round(bytes / 1024);

/** The note that goes into every conversation, and how much of it does. */
export function IndexTab({ botId, listing, onSaved }: NotesProps) {
  const { t } = useI18n();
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
            value2: inKilobytes(index.bytes),
            value3: inKilobytes(index.maxBytes),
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
