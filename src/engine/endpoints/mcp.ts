import { translate } from '../../i18n/translate';
import {
  type ApiResult,
  apiErrorText,
  callApi,
  dedupeInFlight,
  failureResult,
  jsonInit,
} from '../callApi';
import { hasHiddenSecret } from '../maskUrlSecrets';
import { asList, asRecord, collect, isNumber, oneOf, type RawRecord } from '../records/coerce';
import { cutText } from '../shortenText';
import type { ApiClient } from './callFeatureApi';
import {
  buildMcpServerBody,
  type McpServerForm,
  type McpServerSettings,
  type McpTool,
  normalizeMcpServer,
  readMcpTools,
} from './mcpServerForm';

export interface McpServerList {
  servers: McpServerSettings[];
  /**
   * "keys": the saved keys could not be read when the engine started. "read": the sign-ins cannot
   * be read now.
   */
  signInsLocked: 'keys' | 'read' | null;
}

export interface McpTestOutcome {
  ok: boolean;
  /** Number of tools that the server offers. */
  tools: number;
  message: string;
  /** The user has to sign in to the server first. */
  signIn: boolean;
  /** The server needs a key, or it rejected the given one. */
  key: boolean;
  toolList: McpTool[];
}

const serversPath = '/api/mcp/servers';

const serverPath = (name: string) => `${serversPath}/${encodeURIComponent(name)}`;

const readSavedServer = (body: RawRecord) => normalizeMcpServer(body.server);

export const getMcpServerList = (client: ApiClient): Promise<ApiResult<McpServerList>> =>
  callApi(client, serversPath, {}, (body) => ({
    servers: collect(body.servers ?? body.mcpServers, normalizeMcpServer),
    signInsLocked: oneOf(body.signInsLocked, ['keys', 'read']) ?? null,
  }));

/** New servers are always disabled. */
export const createMcpServerEntry = (
  client: ApiClient,
  form: McpServerForm,
): Promise<ApiResult<McpServerSettings | null>> =>
  dedupeInFlight(`mcp-new:${form.name}`, () =>
    callApi(
      client,
      serversPath,
      jsonInit('POST', buildMcpServerBody(form, false)),
      readSavedServer,
    ),
  );

export function updateMcpServerEntry(
  client: ApiClient,
  name: string,
  form: McpServerForm,
  isEnabled: boolean,
  keptKeys: readonly string[],
): Promise<ApiResult<McpServerSettings | null>> {
  const body = buildMcpServerBody(form, isEnabled, 'update', keptKeys);
  // In a URL from the engine, secrets are replaced by a mask. If the user has edited only a part
  // of that URL, saving it would overwrite the secret with the mask.
  if (typeof body.url === 'string' && hasHiddenSecret(body.url)) {
    const error = translate('Секрет в адресе скрыт. Введите адрес целиком.');
    return Promise.resolve(failureResult(400, { error }));
  }
  return dedupeInFlight(`mcp-put:${name}`, () =>
    callApi(client, serverPath(name), jsonInit('PUT', body), readSavedServer),
  );
}

export const toggleMcpServerEntry = (
  client: ApiClient,
  name: string,
  isEnabled: boolean,
): Promise<ApiResult<RawRecord>> =>
  dedupeInFlight(`mcp-en:${name}`, () =>
    callApi(client, serverPath(name), jsonInit('PATCH', { enabled: isEnabled }), asRecord),
  );

export const testMcpServerEntry = (
  client: ApiClient,
  name: string,
): Promise<ApiResult<McpTestOutcome>> =>
  dedupeInFlight(`mcp-test:${name}`, () =>
    callApi(
      client,
      `${serverPath(name)}/test`,
      jsonInit('POST', {}),
      (body) => ({
        ok: body.ok !== false && !body.error,
        tools: isNumber(body.total) ? body.total : asList(body.tools).length,
        message: cutText(apiErrorText(body), 300),
        signIn: body.auth === 'required',
        key: body.auth === 'key',
        toolList: readMcpTools(body.tools),
      }),
      60_000,
    ),
  );
