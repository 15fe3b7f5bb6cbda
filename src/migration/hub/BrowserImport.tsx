import { useState } from 'react';
import type { TeamImport } from '../../engine/endpoints/team';
import { engineErrorText } from '../../engine/errorTexts';
import { decodeText } from '../../engine/migration/decodeText';
import { ImportError } from '../../engine/migration/openZip';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { FilePicker } from '../../shell/kit/FilePicker';
import { FormError } from '../../shell/kit/FormError';
import { Pill } from '../../shell/kit/Pill';
import { TextArea } from '../../shell/kit/TextArea';
import { useAction } from '../../shell/kit/useAction';
import { useFocusAfterBusy } from '../../shell/kit/useFocusAfterBusy';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { EXPORT_TEXT_LIMIT, readAgentExportText } from '../converters/readAgentExportText';
import { ExportPreview, type PreviewedExport } from './ExportPreview';
import { openExport } from './openMigrationHub';
import { textTypes, zipTypes } from './platforms';
import './BrowserImport.css';

const exampleExport = '{"format":"grok-bot-export","version":1,"bots":[…]}';

/**
 * Imports a small export that is pasted or uploaded. Shows a preview, and installs the agents
 * after the user has confirmed.
 */
export function BrowserImport() {
  const { t } = useI18n();
  const { settingsStore } = useWorkspace();
  const { running, run, error, setError } = useAction(engineErrorText);
  const [text, setText] = useState('');
  const [fileName, setFileName] = useState('');
  const [preview, setPreview] = useState<PreviewedExport | null>(null);
  const [result, setResult] = useState<TeamImport | null>(null);
  const isBusy = running !== null;
  const part = useFocusAfterBusy(isBusy);

  const clear = () => {
    setError(null);
    setPreview(null);
    setResult(null);
  };

  const showPreview = (source: string, name = '') => {
    clear();
    try {
      setPreview({ ...readAgentExportText(source), fileName: name });
    } catch (failure) {
      setError((failure as Error).message || t('Не удалось прочитать экспорт.'));
    }
  };

  const openFile = async (file: File) => {
    clear();
    if (/\.zip$/i.test(file.name)) {
      openExport(file);
      return;
    }
    setFileName(file.name);
    if (file.size > EXPORT_TEXT_LIMIT) {
      setError(
        t('Файл больше 4 МБ. Экспорт нужно разделить на части и импортировать их по очереди.'),
      );
      return;
    }
    try {
      const content = decodeText(new Uint8Array(await file.arrayBuffer()));
      setText(content);
      showPreview(content, file.name);
    } catch (failure) {
      const isImportError = failure instanceof ImportError;
      const genericError = t('Не удалось прочитать выбранный файл. Ничего не отправлено.');
      setError(isImportError ? failure.message : genericError);
    }
  };

  const install = ({ document }: PreviewedExport) =>
    run('import', async () => {
      setResult(await settingsStore.importTeam(document as object));
      setPreview(null);
      setText('');
      setFileName('');
    });

  return (
    <div ref={part} className="seq82-browser" tabIndex={-1}>
      <header className="settings-card__head">
        <span className="eyebrow">{t('Без доступа к диску компьютера')}</span>
        <h3>{t('Браузерный импорт Grok Bot и агентов')}</h3>
        <Pill>{t('В любом браузере')}</Pill>
      </header>
      <p>
        {t(
          'Загрузите экспорт .json, .md или .txt либо вставьте его текст. Сначала Tolva только покажет содержимое пакета; агенты создаются после отдельного подтверждения.',
        )}
      </p>
      {preview ? (
        <ExportPreview
          preview={preview}
          isBusy={isBusy}
          onClose={() => {
            part.current?.focus({ preventScroll: true });
            setPreview(null);
          }}
          onImport={() => install(preview)}
        />
      ) : (
        <>
          <div className="settings-card__actions">
            <FilePicker
              label={t('mig.choose_file')}
              accept={`${textTypes},${zipTypes}`}
              disabled={isBusy}
              onFile={openFile}
            />
            {fileName && <small>{fileName}</small>}
          </div>
          <TextArea
            label={t('Или вставьте текст экспорта')}
            hint={t('До подтверждения данные остаются только в этой вкладке.')}
            placeholder={exampleExport}
            rows={4}
            spellCheck={false}
            value={text}
            onChange={({ target }) => {
              clear();
              setText(target.value);
            }}
          />
          <div className="settings-card__actions">
            <Button disabled={isBusy || text.trim() === ''} onClick={() => showPreview(text)}>
              {t('Показать содержимое')}
            </Button>
          </div>
        </>
      )}
      {result && (
        <div role="status" className="seq82-browser__result">
          <strong>{t('Браузерный импорт завершён')}</strong>
          <p>
            {t('Добавлено агентов:')} {result.bots.length}
            {t('; расписаний:')} {result.routines}
            {t('; скиллов ожидает проверки:')} {result.offeredSkills}
            {t('; пропущено записей:')} {result.skipped}.
          </p>
        </div>
      )}
      {error && <FormError key={error}>{error}</FormError>}
    </div>
  );
}
