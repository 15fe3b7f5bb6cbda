/*
 * Gathers a description, an optional contact, the log choice and consent, then submits them as a
 * bug or crash report. The same `input` object feeds the engine's preview request, the visible
 * preview and the submission, so they start from the same values. A successful result replaces the
 * form with a confirmation, and a failed one leaves it filled in with an error. The description
 * lives in a draft and survives closing, whereas the other fields are local and start afresh.
 */
import { TriangleAlert } from 'lucide-react';
import { type FormEvent, useState } from 'react';
import { formatDateTime } from '../../engine/storageFormat';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { FormError } from '../../shell/kit/FormError';
import { Spinner } from '../../shell/kit/Spinner';
import { TextArea } from '../../shell/kit/TextArea';
import { TextField } from '../../shell/kit/TextField';
import { useQuery } from '../../shell/kit/useQuery';
import { ReportPreview } from './ReportPreview';
import { ReportSent } from './ReportSent';
import {
  MAX_CONTACT_LENGTH,
  MAX_DESCRIPTION_LENGTH,
  type PendingCrash,
  type ReportInput,
  validReportContact,
} from './reportPayload';
import {
  dismissCrash,
  previewReport,
  type ReportResult,
  reportErrorText,
  submitReport,
} from './reports';
import { useDraft } from './useDraft';
import './reports.css';

interface ReportFormProps {
  /** The crash to report, or null for a bug report. */
  crash: PendingCrash | null;
  onClose: () => void;
}

function CrashHead({ crash }: { crash: PendingCrash }) {
  const { t } = useI18n();
  // A time that formats to nothing selects the sentence without the brackets.
  const time = formatDateTime(crash.occurredAt);
  return (
    <div className="report831__crash">
      <TriangleAlert aria-hidden="true" />
      <p>
        {time
          ? t(
              'Tolva неожиданно завершил работу ({value0}). Отправьте отчёт — это поможет нам исправить проблему.',
              { value0: time },
            )
          : t(
              'Tolva неожиданно завершил работу. Отправьте отчёт — это поможет нам исправить проблему.',
            )}
      </p>
      {crash.summary && <code>{crash.summary}</code>}
    </div>
  );
}

/**
 * Sends a bug or crash report to the developers of Tolva. Nothing is sent before the user has
 * seen the report and agreed.
 */
export function ReportForm({ crash, onClose }: ReportFormProps) {
  const { t } = useI18n();
  const kind = crash ? 'crash' : 'bug';
  // Each crash has its own draft under its id, so its text does not mix with that of a bug report.
  const { text: description, type, clearSent } = useDraft(crash?.crashId ?? 'bug');
  const [contact, setContact] = useState('');
  const [includeTechLogs, setIncludeTechLogs] = useState(true);
  const [isAllowed, setIsAllowed] = useState(false);
  const [busy, setBusy] = useState<'send' | 'dismiss' | null>(null);
  const [result, setResult] = useState<ReportResult | null>(null);
  const input: ReportInput = { kind, description, contact, includeTechLogs, crash };
  // The key leaves out description and contact, so typing does not ask for a new preview, while
  // changing the log choice does. A bug report with logs has the key `bug undefined true`.
  const { answer } = useQuery(`${kind} ${crash?.crashId} ${includeTechLogs}`, () =>
    previewReport(input),
  );

  // If the engine cannot send reports, the form shows this at once, before the user writes one.
  const isUnavailable = answer === 'not_available';
  // Null covers both a preview that has not arrived and an engine that cannot send. The preview
  // then shows no logs.
  const logs = isUnavailable ? null : answer;
  // Must stay below the hooks, because React needs them to run in the same order on each render.
  if (result?.ok) return <ReportSent result={result} onClose={onClose} />;

  const isContactValid = validReportContact(contact);
  // A crash may be sent without a description, since the crash itself is the content. For a bug,
  // three spaces trim to nothing and keep the button disabled.
  const canSend =
    isAllowed && isContactValid && busy === null && (crash !== null || description.trim() !== '');
  const submit = async (event: FormEvent) => {
    event.preventDefault();
    if (!canSend) return;
    setBusy('send');
    // Logs are not sent if their preview could not be loaded.
    const visibleInput = { ...input, includeTechLogs: includeTechLogs && logs !== null };
    const sent = await submitReport(visibleInput, isAllowed);
    // A failed send keeps the draft for another attempt. The draft is cleared with the description
    // captured at submit time, which is the text that was sent.
    if (sent.ok) clearSent(description);
    setResult(sent);
    setBusy(null);
  };
  // A bug form just closes and keeps its draft. A crash is dismissed first, and `busy` blocks both
  // buttons until that has finished, so it cannot be sent and declined at once.
  const cancel = async () => {
    if (!crash) return onClose();
    setBusy('dismiss');
    await dismissCrash(crash.crashId);
    onClose();
  };
  // The early warning about an unavailable engine gives way once a send has failed, because the
  // error above the buttons then reports the outcome.
  return (
    <form className="report831" data-report-form={kind} onSubmit={submit}>
      {isUnavailable && !result && <p role="alert">{reportErrorText('not_available')}</p>}
      {crash && <CrashHead crash={crash} />}
      <TextArea
        id="report-description"
        label={crash ? t('Что вы делали перед сбоем? (необязательно)') : t('Что произошло?')}
        placeholder={
          crash
            ? t('Например: открыли Настройки и нажали «Обновить»')
            : t('Шаги, чего вы ждали и что получилось. Без паролей, ключей и кодов.')
        }
        rows={crash ? 3 : 5}
        maxLength={MAX_DESCRIPTION_LENGTH}
        autoFocus={!crash}
        hint={`${description.length}/${MAX_DESCRIPTION_LENGTH}`}
        value={description}
        onChange={({ target }) => type(target.value)}
      />
      <TextField
        id="report-contact"
        label={t('Почта для ответа (необязательно)')}
        type="email"
        placeholder="anna@example.com"
        maxLength={MAX_CONTACT_LENGTH}
        error={isContactValid ? undefined : reportErrorText('invalid_contact')}
        value={contact}
        onChange={({ target }) => setContact(target.value)}
      />
      <ReportPreview input={input} logs={logs} onLogs={setIncludeTechLogs} />
      <label className="report831__choice">
        <input
          type="checkbox"
          required
          checked={isAllowed}
          data-report-opt-in=""
          onChange={({ target }) => {
            setIsAllowed(target.checked);
            // An earlier error belongs to the previous attempt, so changing the consent removes
            // it.
            setResult(null);
          }}
        />
        {t('Разрешаю отправить этот отчёт в Tolva')}
      </label>
      {result && <FormError>{reportErrorText(result.code)}</FormError>}
      <footer className="dialog-actions">
        <Button variant="ghost" disabled={busy !== null} onClick={cancel}>
          {busy === 'dismiss' && <Spinner />}
          {crash ? t('Не отправлять') : t('Отмена')}
        </Button>
        <Button variant="primary" type="submit" disabled={!canSend}>
          {busy === 'send' && <Spinner />}
          {t('Отправить отчёт')}
        </Button>
      </footer>
    </form>
  );
}
