/*
 * Turns what the user typed, plus an optional crash, into the request body of a report. Text is
 * first stripped of control characters and cut to a limit, then redacted, and the summary of a bug
 * is taken from the redacted result. Platform and architecture are guessed from browser strings,
 * and the versions come from RELEASE. Nothing is sent from here, and an invalid contact address is
 * dropped without an error, so a caller that wants to report it must run validReportContact
 * itself.
 */
import { asRecord, nonEmptyText, type RawRecord } from '../../engine/records/coerce';
import { redactReport } from '../../engine/redactReport';
import { RELEASE } from '../../engine/release';
import { isDesktopShell } from '../../shell/device/probe';

export const MAX_DESCRIPTION_LENGTH = 2000;
export const MAX_CONTACT_LENGTH = 120;
const WEB_SHELL_TAG = 'v8.4.4';

export interface PendingCrash {
  crashId: string;
  occurredAt: string | null;
  tolvaVersion: string | null;
  buildNumber: number | null;
  reasonCode: string | null;
  summary: string;
  stackTrace: string;
}

export interface ReportInput {
  kind: 'bug' | 'crash';
  description: string;
  /** The mail address for replies, or an empty string. */
  contact: string;
  includeTechLogs: boolean;
  /**
   * Used when kind is 'crash'. A crash report with null here falls back to a summary made from the
   * description.
   */
  crash: PendingCrash | null;
}

// biome-ignore lint/suspicious/noControlCharactersInRegex: the pattern finds control characters
const controlCharacters = /[\u0000-\u0008\u000B\u000C\u000E-\u001F\u007F]/g;

/**
 * Control characters go before the cut, so they do not use up the limit. Tabs and line breaks
 * survive, and a value that is not a string becomes an empty string.
 */
export const cleanText = (value: unknown, maxLength: number): string =>
  typeof value === 'string' ? value.replace(controlCharacters, '').slice(0, maxLength) : '';
export const cleanLine = (value: unknown, maxLength: number): string =>
  cleanText(value, maxLength)
    .replace(/[\r\n\t]+/g, ' ')
    .trim();

/** An empty address is valid, because it is optional. */
export function validReportContact(value: string): boolean {
  // Outer spaces are ignored here because buildReportPayload trims the address too before it is
  // sent.
  const text = value.trim();
  if (text === '') return true;
  return (
    text.length <= MAX_CONTACT_LENGTH &&
    !/[\s<>()[\]\\,;:"]/.test(text) &&
    /^[^@]{1,64}@[^@]+\.[a-z]{2,}$/i.test(text)
  );
}

/**
 * The first match wins, so the order matters: iPhone user agents also mention "Mac OS X", and
 * Android ones mention "Linux".
 */
const platforms: [RegExp, string][] = [
  [/iphone|ipad|ios/i, 'ios'],
  [/android/i, 'android'],
  [/mac/i, 'darwin'],
  [/win/i, 'win32'],
  [/linux/i, 'linux'],
];

type Browser = Pick<Navigator, 'platform' | 'userAgent'>;

export function reportPlatform(browser: Browser = navigator): string {
  const hints = asRecord((browser as { userAgentData?: unknown }).userAgentData);
  const platformText = `${nonEmptyText(hints.platform) ?? browser.platform} ${browser.userAgent}`;
  return platforms.find(([pattern]) => pattern.test(platformText))?.[1] ?? 'web';
}

export function reportArch({ platform, userAgent }: Browser = navigator): string {
  const platformText = `${platform} ${userAgent}`;
  // ARM is tested first, so a text that names both architectures gives arm64.
  if (/arm64|aarch64/i.test(platformText)) return 'arm64';
  return /x86_64|x64|win64|wow64|amd64/i.test(platformText) ? 'x64' : 'unknown';
}

/** Builds the request body of a report and removes personal data from its text. */
export function buildReportPayload(input: ReportInput): RawRecord {
  const { kind, crash, includeTechLogs } = input;
  // The trim comes after the cut, so leading spaces count towards the 2000 characters.
  const description = redactReport(cleanText(input.description, MAX_DESCRIPTION_LENGTH).trim());
  const contact = input.contact.trim();
  const platform = reportPlatform();
  return {
    includeTechLogs,
    kind,
    category: kind,
    severity: kind === 'crash' ? 'high' : 'medium',
    tolvaVersion: RELEASE.version,
    buildNumber: RELEASE.build,
    engineVersion: RELEASE.engine,
    webShellTag: WEB_SHELL_TAG,
    platform: isDesktopShell() ? platform : `web-${platform}`,
    arch: reportArch(),
    description,
    ...(kind === 'crash' && crash
      ? {
          crashId: crash.crashId,
          summary: crash.summary,
          stackTrace: crash.stackTrace,
          ...(crash.reasonCode && { reasonCode: crash.reasonCode }),
        }
      : { summary: description.split('\n')[0]?.slice(0, 160) }),
    ...(contact && validReportContact(contact) && { contactOptIn: contact }),
  };
}
