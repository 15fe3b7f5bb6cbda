/*
 * Exchanges problem reports with the engine: it lists unreported crashes, previews the logs,
 * submits a report and dismisses a crash. All requests go through callReportApi, and each response
 * is read as unknown data whose fields are checked, cleaned and shortened before they reach the
 * interface. Apart from the HTTP status, a body with ok set to false also counts as a failure,
 * while a body without that field is accepted. Failed submissions end as short codes, which
 * reportErrorText turns into a message.
 */
import { jsonInit } from '../../engine/callApi';
import { fetchEngineJson } from '../../engine/client/engineFetch';
import { emitPageEvent } from '../../engine/pageEvents';
import { asRecord, collect } from '../../engine/records/coerce';
import { translate } from '../../i18n/translate';
import {
  buildReportPayload,
  cleanLine,
  cleanText,
  type PendingCrash,
  type ReportInput,
  validReportContact,
} from './reportPayload';
import { parseBuildNumber } from './version';

/**
 * A crash without a usable id gives null, which drops it from the list, because the id is needed
 * to report or dismiss it. Bad values in the other fields do not drop the crash: they become null,
 * an empty string or a shortened text.
 */
function parseCrash(value: unknown): PendingCrash | null {
  const raw = asRecord(value);
  const { crashId } = raw;
  if (typeof crashId !== 'string' || !/^[A-Za-z\d-]{8,64}$/.test(crashId)) return null;
  return {
    crashId,
    occurredAt: cleanLine(raw.occurredAt, 40) || null,
    tolvaVersion: cleanLine(raw.tolvaVersion, 32) || null,
    buildNumber: parseBuildNumber(raw.buildNumber),
    reasonCode: cleanLine(raw.reasonCode, 60) || null,
    summary: cleanLine(raw.summary, 300),
    stackTrace: cleanText(raw.stackTrace, 4000),
  };
}

/**
 * The presence of a body decides the method. An empty object is truthy, so the {} from
 * dismissCrash still makes a POST.
 */
const callReportApi = (path: string, body?: object, timeoutMs = 8000) =>
  fetchEngineJson(`/api/tolva-reports/${path}`, body ? jsonInit('POST', body) : {}, timeoutMs);

/**
 * Returns the crashes that were not reported yet, or an empty list if the engine cannot send
 * reports.
 */
export async function fetchPendingCrashes(): Promise<PendingCrash[]> {
  const { ok, body } = await callReportApi('pending-crashes');
  const response = asRecord(body);
  return ok && response.ok !== false ? collect(response.crashes, parseCrash, 5) : [];
}

/** The end of the engine's log, which is added to a report, and its source files. */
export interface ReportLogs {
  /**
   * At most six names of up to 80 characters, without the server log.
   */
  sources: string[];
  tail: string;
}

const isServerLog = (text: string) => /server\.log/i.test(text);

/**
 * Loads the logs that would be added to a report. Returns "not_available" if the engine cannot
 * send reports.
 */
export async function previewReport(
  input: ReportInput,
): Promise<ReportLogs | 'not_available' | null> {
  // The description is blanked, so that text the user has not yet agreed to send stays out of the
  // preview request.
  const payload = { previewOnly: true, ...buildReportPayload({ ...input, description: '' }) };
  const { ok, status, body } = await callReportApi('submit', payload, 10_000);
  const response = asRecord(body);
  // Checked before the general failure, because 404 means that the engine has no such endpoint,
  // while null stands for other failures.
  if (status === 404) return 'not_available';
  if (!ok || response.ok === false) return null;
  const tail = cleanText(asRecord(response.payload).techLogTail, 6000);
  return {
    sources: collect(response.sourcesRead, (source) =>
      typeof source === 'string' && !isServerLog(source) ? cleanLine(source, 80) : null,
    ).slice(0, 6),
    tail: tail
      .split('\n')
      .filter((line) => !isServerLog(line))
      .join('\n'),
  };
}

/**
 * On success, reportId is null if the engine gave no well-formed id, and deduplicated is true only
 * for a literal true in the response.
 */
export type ReportResult =
  { ok: true; reportId: string | null; deduplicated: boolean } | { ok: false; code: string };

export async function submitReport(input: ReportInput, optIn: boolean): Promise<ReportResult> {
  // Built before the checks, so that the description is judged after cleaning and trimming: a
  // single space becomes an empty string and is refused.
  const payload = buildReportPayload(input);
  if (!optIn) return { ok: false, code: 'opt_in_required' };
  // A crash report may have an empty description, because it carries its own summary and stack
  // trace.
  if (input.kind === 'bug' && payload.description === '') {
    return { ok: false, code: 'description_required' };
  }
  // Without this check the payload would leave out the bad address, and the user would wait for a
  // reply that cannot come.
  if (!validReportContact(input.contact)) return { ok: false, code: 'invalid_contact' };
  const { ok, status, body } = await callReportApi(
    'submit',
    { optInConfirmed: true, ...payload },
    15_000,
  );
  const { reportId, deduplicated, code, ...answer } = asRecord(body);
  if (ok && answer.ok !== false) {
    // A malformed id does not turn a successful submission into an error, which could make the
    // user send it twice.
    const isId = typeof reportId === 'string' && /^[\w-]{4,64}$/.test(reportId);
    return { ok: true, reportId: isId ? reportId : null, deduplicated: deduplicated === true };
  }
  // Connection failures and timeouts are sorted out first, so a code in the body cannot replace
  // 'offline'.
  if (status === 0 || status === 408) return { ok: false, code: 'offline' };
  // Codes from the body are passed on only in this narrow form. One that errorTexts does not know
  // gets the general message.
  if (typeof code === 'string' && /^[a-z_]{2,48}$/.test(code)) return { ok: false, code };
  return { ok: false, code: status === 404 ? 'not_available' : 'report_rejected' };
}

/** Marks a crash as dismissed, so that its report is not offered again. */
export async function dismissCrash(crashId: string): Promise<boolean> {
  // The id is encoded so that a character such as "/" cannot change the path.
  const { ok, body } = await callReportApi(`dismiss/${encodeURIComponent(crashId)}`, {});
  return ok && asRecord(body).ok !== false;
}

const errorTexts: Record<string, string> = {
  opt_in_required: 'Отметьте, что разрешаете отправить отчёт.',
  description_required: 'Опишите, что произошло.',
  invalid_contact: 'Проверьте адрес почты.',
  offline: 'Нет связи. Отчёт не отправлен — попробуйте позже.',
  not_available: 'Эта версия движка не умеет отправлять отчёты.',
  rate_limited: 'Слишком много отчётов подряд. Попробуйте через несколько минут.',
};

/**
 * The own-property check matters because codes come from a response: 'constructor' fits the code
 * pattern, and a plain lookup would find the inherited function instead of a text.
 */
export const reportErrorText = (code: string): string =>
  translate(
    (Object.hasOwn(errorTexts, code) && errorTexts[code]) ||
      'Не удалось отправить отчёт. Попробуйте ещё раз.',
  );

/**
 * Emits the event and opens nothing itself, so it has an effect only while something listens for
 * it.
 */
export const openBugReport = (): void => emitPageEvent('tolva:report-bug');
