/*
 * Renders the content of one parsed export file as a labelled section with a way to close it, to
 * pick another file or to import it. The component keeps no import state: `preview` comes from the
 * parent, and both buttons that leave the section call the same `onClose`. Totals for the whole
 * file stand above the per-agent rows and share one formatter with them. The redaction banner and
 * the warnings follow the list, so the user passes them before reaching the import button.
 */
import { X } from 'lucide-react';
import { useRef } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { IconButton } from '../../shell/kit/IconButton';
import { Spinner } from '../../shell/kit/Spinner';
import { useInheritFocus } from '../../shell/kit/useInheritFocus';
import type { readAgentExportText } from '../converters/readAgentExportText';
import { RedactionBanner } from './RedactionBanner';

/**
 * Only the rows are cut at this limit. The total above the list and the number on the import
 * button still count all agents.
 */
const MAX_AGENTS = 8;

/**
 * Derived from the return type of the reader, so a new field in its result reaches this component
 * without a second declaration. Only the file name is added.
 */
export type PreviewedExport = ReturnType<typeof readAgentExportText> & { fileName: string };

interface ExportPreviewProps {
  preview: PreviewedExport;
  /**
   * While true, both ways to close and the import button are disabled, so a running import can't
   * be started twice or lose its preview from here.
   */
  isBusy: boolean;
  onClose: () => void;
  onImport: () => void;
}

/** Shows the content of an export before it is imported. */
export function ExportPreview({ preview, isBusy, onClose, onImport }: ExportPreviewProps) {
  const { t } = useI18n();
  const part = useRef<HTMLElement>(null);
  useInheritFocus(part);
  const { agents, warnings, redaction, sourceLabel, fileName } = preview;
  // Negative when the list is short, so the markup tests for more than zero: 5 agents give -3 and
  // no extra row, 11 agents give 3 and a row for the remaining three.
  const hiddenCount = agents.length - MAX_AGENTS;
  // Takes the whole preview as well as a single agent, because both carry `skills` and `routines`
  // as numbers.
  const countTexts = (counts: { skills: number; routines: number }) => [
    t('{value0} навыков', { value0: counts.skills }),
    t('{value0} расписаний', { value0: counts.routines }),
  ];
  return (
    <section
      ref={part}
      className="seq82-preview"
      tabIndex={-1}
      aria-label={t('Содержимое браузерного импорта')}
    >
      <header>
        <div>
          <small>{[sourceLabel, fileName].filter(Boolean).join(' · ')}</small>
          <h4>{t('Готово к проверке перед импортом')}</h4>
        </div>
        <IconButton label={t('Закрыть содержимое')} disabled={isBusy} onClick={onClose}>
          <X aria-hidden="true" />
        </IconButton>
      </header>
      <p>
        {[t('{value0} агентов', { value0: agents.length }), ...countTexts(preview)].join(' · ')}
      </p>
      <ul>
        {agents.slice(0, MAX_AGENTS).map((agent, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: agents may have the same name, and their order never changes
          <li key={index}>
            <strong>{agent.name}</strong>
            <small>
              {[...countTexts(agent), t('{value0} заметок', { value0: agent.memories })].join(
                ' · ',
              )}
            </small>
          </li>
        ))}
        {hiddenCount > 0 && <li>{t('И ещё {value0} агентов.', { value0: hiddenCount })}</li>}
      </ul>
      {redaction.total_redacted > 0 && <RedactionBanner report={redaction} />}
      {warnings.map((warning) => (
        <small key={warning}>{warning}</small>
      ))}
      <p>
        {t(
          'Импорт добавляет данные рядом с существующими и ничего не заменяет. Навыки и расписания из пакета остаются выключенными; секреты и подключения сами не включаются.',
        )}
      </p>
      <div className="settings-card__actions">
        <Button variant="ghost" disabled={isBusy} onClick={onClose}>
          {t('Изменить файл')}
        </Button>
        <Button disabled={isBusy || agents.length === 0} onClick={onImport}>
          {isBusy && <Spinner />}
          {t('Импортировать агентов: {value0}', { value0: agents.length })}
        </Button>
      </div>
    </section>
  );
}
