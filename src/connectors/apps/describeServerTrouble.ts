import type { McpServer } from '../../engine/records/workspaceTypes';
import { translate } from '../../i18n/translate';

/** Returns why bots cannot use an enabled server, or undefined if they can. */
export function describeServerTrouble(server: McpServer | undefined): string | undefined {
  if (!server?.enabled) return undefined;
  if (server.authState === 'key') return translate('Этому серверу нужен ключ.');
  if (server.authState === 'required') return translate('Нужен вход в сервис');
  return server.healthStatus === 'failed' ? translate('Не работает') : undefined;
}
