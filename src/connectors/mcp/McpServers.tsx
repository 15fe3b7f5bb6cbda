/*
 * Manages the list of MCP servers: adding, editing, testing, signing in and switching on or off.
 * The list itself comes from `page`, while the open form and the test results are local state.
 * Every request runs through `act` or `run` of the page under an id, and `busy` holds such an id,
 * which lets the form tell its own saving from other work. Saving an existing server reads the
 * list again first and merges the user's edits into the latest settings.
 */
import { Plus } from 'lucide-react';
import { useState } from 'react';
import { offlineAsFailure } from '../../engine/endpoints/callFeatureApi';
import {
  createMcpServerEntry,
  getMcpServerList,
  testMcpServerEntry,
  toggleMcpServerEntry,
  updateMcpServerEntry,
} from '../../engine/endpoints/mcp';
import {
  EMPTY_MCP_SERVER_FORM,
  type McpServerForm,
  type McpServerSettings,
  mcpServerToForm,
} from '../../engine/endpoints/mcpServerForm';
import { EngineError } from '../../engine/errors';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { type FieldGroups, mergeForm } from '../../shell/kit/formEdits';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { engineErrorLine } from '../engineErrorLine';
import { ListSection } from '../ListSection';
import { connectFailureText } from '../setup/connectFailureText';
import { openProviderUrl, signInToServer } from '../setup/oneClick';
import type { SkillsMcp } from '../useSkillsMcp';
import { McpServerEditor } from './McpServerEditor';
import { McpServerRow, type TestResult } from './McpServerRow';
import { useRequestedServer } from './openServer';

/**
 * The keys are the values of `signInsLocked`, so a new value needs a message here.
 */
const lockedMessages = {
  keys: 'Вход в MCP заблокирован: приложение не смогло прочитать сохранённые ключи при этом запуске. Перезапустите Tolva. Если это повторяется, сбросьте сохранённые ключи в настройках Tolva Desktop и войдите снова.',
  read: 'Сохранённые входы сейчас не читаются, поэтому новый вход не сохранится. Перезапустите Tolva и попробуйте снова.',
};

/**
 * Gives names only. A new server has none.
 */
const getSavedKeys = (server: McpServerSettings | null) =>
  server ? [...server.envKeys, ...server.headerKeys] : [];

/**
 * These fields together say how the server is reached, so they are handed to `mergeForm` as one
 * group instead of separately.
 */
const serverGroups: FieldGroups<McpServerForm> = [['type', 'command', 'args', 'url', 'saved']];

/**
 * `JSON.stringify` adds the quotes and escapes any inside the name, so a name such as a"b still
 * gives a valid selector.
 */
const getRowSelector = (name: string) => `[data-mcp-r12-row=${JSON.stringify(name)}]`;

interface EditorState {
  server: McpServerSettings | null;
  isForKey?: boolean;
}

/** Lists the user's MCP servers. New servers are off until the user has tested and enabled them. */
export function McpServers({ page }: { page: SkillsMcp }) {
  const { t } = useI18n();
  const { api, act, run, busy } = page;
  const workspace = useWorkspace();
  /** Null while the form is closed. `server` is null for a new server. */
  const [form, setForm] = useState<EditorState | null>(null);
  // Results by server name. They are lost when the component unmounts; after that a row can show
  // only the error stored by the engine.
  const [results, setResults] = useState<Record<string, TestResult>>({});
  // Null also while the list is loading or if it failed to load.
  const locked = page.servers?.ok ? page.servers.value.signInsLocked : null;

  const allServers = page.servers?.ok ? page.servers.value.servers : null;
  // Handles a request to open a certain server. Without a server it opens an empty form, and a
  // server that lacks a key opens with the key field focused. Any other server is only scrolled
  // into view.
  useRequestedServer(page.root, allServers, (server) => {
    if (!server) return setForm({ server });
    if (server.needsKey) return setForm({ server, isForKey: true });
    const row = page.root.current?.querySelector<HTMLElement>(getRowSelector(server.name));
    row?.scrollIntoView?.({ block: 'center' });
    // The row has just been centred, so focusing its button must not scroll again.
    row?.querySelector('button')?.focus({ preventScroll: true });
  });

  // The focused form disappears, so the focus moves to the first button in the server's row, or to
  // the add button after a new server. The add button exists only while the form is closed.
  const close = () => {
    const name = form?.server?.name;
    setForm(null);
    page.focusNext(name ? `${getRowSelector(name)} button` : '[data-mcp-add]');
  };
  const save = async (values: McpServerForm) => {
    const server = form?.server;
    const update = async (opened: McpServerSettings) => {
      // The server may have changed since the form was opened, and the request replaces it.
      const list = await getMcpServerList(api);
      // Without the current list nothing is sent, since an update based on old settings could undo
      // newer changes. The failure is reported like that of the save itself.
      if (!list.ok) return list;
      // If the server is no longer in the list, the settings from when the form opened are used.
      const latest = list.value.servers.find(({ name }) => name === opened.name) ?? opened;
      // The difference between `before` and `typed` is what the user changed. Fields left alone
      // can therefore take the latest value and not the one the form opened with.
      const edits = { before: mcpServerToForm(opened), typed: values };
      const merged = mergeForm(mcpServerToForm(latest), edits, serverGroups);
      // The on/off state and the saved key names come from the latest settings, so saving the form
      // does not undo a switch made in the meantime.
      return updateMcpServerEntry(api, opened.name, merged, latest.enabled, getSavedKeys(latest));
    };
    const saved = await act(
      'mcp-save',
      async () => {
        const result = server ? await update(server) : await createMcpServerEntry(api, values);
        return result.ok ? { ok: true, value: true } : result;
      },
      server
        ? t('Сервер обновлён')
        : t('Сервер добавлен выключенным — проверьте подключение и включите его.'),
    );
    // After a failure the form stays open with everything the user typed.
    if (!saved) return;
    // Removes the last test result, because it belongs to the previous settings of the server.
    if (server) setResults(({ [server.name]: _, ...others }) => others);
    close();
  };

  // Turns each outcome, including a failed request, into a result that the row can show. A success
  // carries no flags, which removes the key and sign-in buttons.
  const runTest = async (name: string): Promise<TestResult> => {
    const result = await offlineAsFailure(testMcpServerEntry(api, name));
    if (!result.ok) return { ok: false, text: engineErrorLine(result.status, result.error) };
    const { ok, tools: count, toolList: tools, signIn, key, message } = result.value;
    if (ok) return { ok, text: t('Подключено · инструментов: {value0}', { value0: count }), tools };
    const text = signIn ? t('Нужен вход в сервис') : message || t('Не отвечает');
    // `tools` is left out so that the row falls back to the list it knows. `|| undefined` turns
    // false into a missing flag.
    return { ok, text, needsSignIn: signIn || undefined, needsKey: key || undefined };
  };
  const updateResult = async (name: string) => {
    const result = await runTest(name);
    // Updates from the previous state, because other results may have changed during the request.
    setResults((previous) => ({ ...previous, [name]: result }));
  };
  /** Opens the sign-in page of the service, which redirects back here. */
  const signIn = (name: string) =>
    run(`sign-in:${name}`, async () => {
      const noSignInPageText = 'Провайдер не вернул страницу входа. Попробуйте ещё раз.';
      // Replaces the whole earlier result, so old flags and tools do not remain beside the new
      // error.
      const showFailure = (result: Partial<TestResult>) =>
        setResults((previous) => ({ ...previous, [name]: { ok: false, text: '', ...result } }));
      try {
        const result = await signInToServer(workspace, name, noSignInPageText);
        // A redirect leads to the provider's page. If the server was enabled without one, it is
        // tested at once to show its tools.
        if (result.kind === 'redirect') openProviderUrl(result.url);
        else if (result.kind === 'enabled') await updateResult(name);
        else showFailure({ text: t(result.error), needsSignIn: true });
      } catch (failure) {
        // Signing in again cannot help when a key is missing, so this error offers the key button.
        // Every other error offers another sign-in.
        const needsKey = failure instanceof EngineError && failure.code === 'key_needed';
        const nextStep = needsKey ? { needsKey } : { needsSignIn: true as const };
        showFailure({ text: connectFailureText(failure), ...nextStep });
      }
    });
  const test = (name: string) => run(`test:${name}`, () => updateResult(name));
  // Sends the opposite of the state shown, and the success message names the new state: for an
  // enabled server it sends false and reports that the server is off.
  const toggle = ({ name, enabled }: McpServerSettings) =>
    act(
      `mcp:${name}`,
      () => toggleMcpServerEntry(api, name, !enabled),
      enabled ? t('Сервер выключен') : t('Сервер включён'),
    );

  // The editor's `key` joins the name and the reason for opening. Going from editing to entering a
  // key for the same server therefore mounts a new form and drops unsaved input, while pressing
  // edit again for the open server keeps it.
  return (
    <ListSection
      title={t('Свои MCP-серверы')}
      action={
        !form && (
          <Button
            size="sm"
            data-mcp-add=""
            disabled={busy !== null}
            onClick={() => setForm({ server: null })}
          >
            <Plus size={14} aria-hidden="true" />
            {t('Добавить сервер')}
          </Button>
        )
      }
      tools={
        <>
          {form && (
            <McpServerEditor
              key={`${form.server?.name} ${form.isForKey}`}
              initial={form.server ? mcpServerToForm(form.server) : EMPTY_MCP_SERVER_FORM}
              savedKeys={getSavedKeys(form.server)}
              busy={busy !== null}
              isSaving={busy === 'mcp-save'}
              vaultOptions={page.vaultOptions}
              isForKey={form.isForKey === true}
              onSubmit={save}
              onCancel={close}
            />
          )}
          {locked && (
            <p role="alert" data-mcp-r19j-signins-locked={locked}>
              {t(lockedMessages[locked])}
            </p>
          )}
        </>
      }
      result={page.servers}
    >
      {({ servers }) =>
        servers.length === 0 ? (
          <p>{t('Своих MCP-серверов пока нет.')}</p>
        ) : (
          <ul className="rows rows--plain">
            {servers.map((server) => (
              <McpServerRow
                key={server.name}
                page={page}
                server={server}
                result={results[server.name]}
                onTest={() => test(server.name)}
                onEdit={() => setForm({ server })}
                onSwitch={() => toggle(server)}
                onSignIn={() => signIn(server.name)}
                onEnterKey={() => setForm({ server, isForKey: true })}
              />
            ))}
          </ul>
        )
      }
    </ListSection>
  );
}
