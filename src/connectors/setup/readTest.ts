/*
 * Turns the result of a service's tool check into a decision whether to enable it, and into
 * Russian status texts. The texts that carry a number take it from toolCountText, so the noun
 * agrees with the count.
 */
import type { McpServer, McpServerTest } from '../../engine/records/workspaceTypes';
import { connectorMessages } from '../catalog/messages';

/** A service is enabled automatically only if its test found at least one tool. */
export function toolsToEnable(result?: Partial<McpServerTest>): { enable: boolean; tools: number } {
  const tools = Math.max(result?.toolsCount ?? 0, 0);
  return { enable: result?.ok === true && !result.error && tools > 0, tools };
}

const russianPluralRules = new Intl.PluralRules('ru');

export function toolCountText(count: number): string {
  const pluralForm = russianPluralRules.select(Math.abs(count));
  // For 3 the rule is `few` and the ending «а», for 21 it is `one` with no ending. The remaining
  // forms, such as `many` for 11, fall back to «ов».
  const endings: Partial<Record<Intl.LDMLPluralRule, string>> = { one: '', few: 'а' };
  return `${count} инструмент${endings[pluralForm] ?? 'ов'}`;
}

export function readCheckMessage(toolsCount: number | undefined, isOn: boolean): string {
  // Undefined, NaN and infinite counts become 0, and fractions are cut, so 0.5 also gets the
  // message without a count.
  const count = Number.isFinite(toolsCount) ? Math.trunc(toolsCount ?? 0) : 0;
  if (count <= 0) return connectorMessages[isOn ? 'readableAlreadyOn' : 'readableCanTurnOn'];
  const next = isOn ? 'Сервис уже включён.' : 'Теперь сервис можно включить.';
  return `Чтение проверено: доступно ${toolCountText(count)}. ${next}`;
}

export const connectedAndOnText = (tools: number): string =>
  `Готово — подключено и включено (${toolCountText(tools)}).`;

export const ZERO_TOOLS_TEXT = connectorMessages.noTools;

export const readFailedText = (detail?: string): string =>
  `Подключение сохранено (выключено): проверка чтения не прошла${detail ? ` — ${detail}` : ''}. Исправьте и нажмите «Проверить чтение».`;

export const isSignedInServer = (server?: Pick<McpServer, 'authState'> | null): boolean =>
  server?.authState?.toLowerCase() === 'signed-in';
