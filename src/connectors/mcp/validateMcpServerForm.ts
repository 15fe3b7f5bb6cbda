/*
 * Finds the first error in a form for an MCP server: the name, then the command of a stdio server
 * or the address of another one. The result is a key of the message table, or null if nothing is
 * wrong.
 */
import { getChangedUrl, type McpServerForm } from '../../engine/endpoints/mcpServerForm';
import { checkMcpServerUrl } from '../../engine/keyAddresses';

const MCP_NAME_RE = /^[a-z][a-z0-9_-]{0,31}$/;

export const MCP_FORM_ERRORS = {
  name: 'Имя: 1–32 символа, латиница в нижнем регистре, цифры, «-» или «_», начинается с буквы.',
  command: 'Укажите команду для запуска (stdio).',
  url: 'Нужен адрес https:// (http:// — только localhost).',
  'url-credentials': 'Не вставляйте логин и пароль в адрес — используйте заголовки.',
};

export type McpFormError = keyof typeof MCP_FORM_ERRORS;

/**
 * Returns the first error of the form. Values that the engine has already stored are not checked
 * again.
 */
export function validateMcpServerForm(form: McpServerForm): McpFormError | null {
  // A stored server keeps its name even if the pattern would reject it.
  if (!form.saved && !MCP_NAME_RE.test(form.name.trim())) return 'name';
  if (form.type === 'stdio') return form.command.trim() === '' ? 'command' : null;
  // An address that was not changed comes back as undefined and passes.
  const url = getChangedUrl(form);
  return url === undefined ? null : checkMcpServerUrl(url);
}
