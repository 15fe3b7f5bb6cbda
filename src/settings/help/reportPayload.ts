import { asRecord, nonEmptyText, type RawRecord } from '../../engine/records/coerce';
import { RELEASE } from '../../engine/release';
import { scrubText } from '../../engine/scrubText';
import { isDesktopShell } from '../../shell/device/probe';

export const MOST_DESCRIPTION = 2000;
export const MOST_CONTACT = 120;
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
  /** Where to answer; empty for nowhere. */
  contact: string;
  includeTechLogs: boolean;
  crash: PendingCrash | null;
}

// biome-ignore lint/suspicious/noControlCharactersInRegex: those are what is taken out
const CONTROLS = /[\u0000-\u0008\u000B\u000C\u000E-\u001F\u007F]/g;

export const cleanLines = (value: unknown, most: number): string =>
  typeof value === 'string' ? value.replace(CONTROLS, '').slice(0, most) : '';
export const cleanLine = (value: unknown, most: number): string =>
  cleanLines(value, most)
    .replace(/[\r\n\t]+/g, ' ')
    .trim();

/** An empty address is none, and fine. */
export function validReportContact(value: string): boolean {
  const text = value.trim();
  if (text === '') return true;
  return (
    text.length <= MOST_CONTACT &&
    !/[\s<>()[\]\\,;:"]/.test(text) &&
    /^[^@]{1,64}@[^@]+\.[a-z]{2,}$/i.test(text)
  );
}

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
  const told = `${nonEmptyText(hints.platform) ?? browser.platform} ${browser.userAgent}`;
  return platforms.find(([pattern]) => pattern.test(told))?.[1] ?? 'web';
}

export function reportArch({ platform, userAgent }: Browser = navigator): string {
  const told = `${platform} ${userAgent}`;
  if (/arm64|aarch64/i.test(told)) return 'arm64';
  return /x86_64|x64|win64|wow64|amd64/i.test(told) ? 'x64' : 'unknown';
}

/** A report as it leaves the page, without what is not to be seen by others. */
export function buildReportPayload(input: ReportInput): RawRecord {
  const { kind, crash, includeTechLogs } = input;
  const description = scrubText(cleanLines(input.description, MOST_DESCRIPTION).trim());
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
