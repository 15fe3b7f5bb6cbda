/*
 * Holds the list of SSH servers and the actions that test, save, archive and restore them. The
 * actions go through `run`, which holds the busy lock, turns a failure into an error notice and
 * calls `onChanged` at the end. Their results are merged into the list by `updateServer` instead
 * of loading it again. A test can stop at a host key that needs confirmation; it then waits in
 * `key` until a later test replaces or clears it, or `rejectKey` drops it.
 */
import { useCallback, useEffect, useRef, useState } from 'react';
import type { ServerForm } from '../../engine/computers/validateServerForm';
import { useI18n } from '../../i18n/I18nProvider';
import {
  archiveVpsServer,
  listVpsServers,
  restoreVpsServer,
  saveVpsServer,
  testVpsServer,
  type VpsServer,
} from './serversApi';
import { statusTexts } from './serverTexts';

export interface UnconfirmedHostKey {
  server: VpsServer;
  fingerprint: string;
  keyType: string | null;
  /**
   * The key that was trusted before. If it is set, the host key has changed, and another server
   * may be impersonating this one.
   */
  trusted: string | null;
}

interface Notice {
  tone: 'success' | 'error';
  text: string;
}

/**
 * An `Error` with an empty message also gives 'error', so the notice has some text.
 */
const getErrorMessage = (failure: unknown): string =>
  (failure instanceof Error && failure.message) || 'error';
const isUnreachable = (failure: unknown): boolean =>
  failure instanceof Error && 'code' in failure && failure.code === 'unreachable';

/** The user's servers and their actions. Only one action runs at a time. */
export function useSshServers(onChanged?: () => void) {
  const { t } = useI18n();
  const [servers, setServers] = useState<VpsServer[] | null>(null);
  const [hasWarning, setHasWarning] = useState(false);
  const [busy, setBusy] = useState<string | null>(null);
  const [notice, setNotice] = useState<Notice | null>(null);
  const [key, setKey] = useState<UnconfirmedHostKey | null>(null);
  // A ref, because a second press may come before the next render.
  const isBusy = useRef(false);

  const load = useCallback(async () => {
    setHasWarning(false);
    try {
      setServers(await listVpsServers());
    } catch {
      // Keeps the earlier list if a reload fails. After a failed first load the list becomes empty
      // instead of null, so it no longer counts as loading.
      setServers((known) => known ?? []);
      setHasWarning(true);
    }
  }, []);
  useEffect(() => void load(), [load]);

  const showSuccess = (text: string) => setNotice({ tone: 'success', text });
  const showError = (text: string) => setNotice({ tone: 'error', text });
  // Replaces the server by id and puts it last: updating a in [a, b, c] gives [b, c, a]. An
  // unknown id is simply added.
  const updateServer = (server: VpsServer) =>
    setServers((all) => [...(all ?? []).filter(({ id }) => id !== server.id), server]);

  async function run(
    name: string,
    work: () => Promise<void>,
    formatError: (why: string) => string,
  ) {
    // A call during another action is dropped, not queued, and its promise still resolves. Callers
    // can't tell from the promise whether the work ran.
    if (isBusy.current) return;
    isBusy.current = true;
    setBusy(name);
    setNotice(null);
    try {
      await work();
    } catch (failure) {
      showError(
        name.startsWith('test:') && isUnreachable(failure)
          ? t('VPS-сервис не ответил. Повторите проверку позже.')
          : formatError(getErrorMessage(failure)),
      );
    }
    // Reached after success and failure alike, because the catch block absorbs errors from `work`.
    // The lock is released before `onChanged`, so the callback may start another action.
    isBusy.current = false;
    setBusy(null);
    onChanged?.();
  }

  const test = (server: VpsServer, fingerprint?: string) =>
    run(
      `test:${server.id}`,
      async () => {
        const outcome = await testVpsServer(server.id, fingerprint);
        if (outcome.kind === 'host_key_confirmation') {
          // Prefers the record that came with the outcome, so that `trusted` is read from the
          // newest data available.
          const shown = outcome.server ?? server;
          if (outcome.server) updateServer(outcome.server);
          const trusted = shown.hostKeyFingerprint;
          const { keyType } = outcome;
          setKey({ server: shown, fingerprint: outcome.fingerprint, keyType, trusted });
          return;
        }
        const { label, status } = outcome.server;
        // Any outcome other than a confirmation request settles the pending key, even if the
        // server turns out not to be reachable.
        setKey(null);
        updateServer(outcome.server);
        if (status === 'reachable') {
          showSuccess(
            t('Сервер {value0} доступен по SSH. Его можно выбрать в «Где работает бот».', {
              value0: label,
            }),
          );
          return;
        }
        showError(
          t('Проверка {value0}: {value1}', { value0: label, value1: t(statusTexts[status]) }),
        );
      },
      (why) => t('Проверка не удалась: {value0}', { value0: why }),
    );

  return {
    servers: servers?.filter(({ archivedAt }) => archivedAt === null),
    archived: servers?.filter(({ archivedAt }) => archivedAt !== null) ?? [],
    hasWarning,
    busy,
    notice,
    key,
    load,
    test,
    rejectKey() {
      // Only drops the pending key. No request is sent, so this does not need the lock in `run`.
      setKey(null);
      showError(t('Ключ хоста не подтверждён — подключение не выполнялось.'));
    },
    /** Adds or updates a server and then tests it. */
    async save(
      getForm: (latest: VpsServer | null) => ServerForm,
      known: VpsServer | null,
      onSaved: () => void,
    ) {
      // Stays null if `run` drops the call or the saving fails, and then no test follows. The test
      // has to wait until `run` has returned, because the lock would drop it inside the work
      // function.
      let saved: VpsServer | null = null;
      await run(
        'add',
        async () => {
          // Reads the list again so that the form is built on the current record of an existing
          // server. If the record is no longer listed, `known` is used. For a new server both are
          // null and no id is sent.
          const latest = known && (await listVpsServers()).find(({ id }) => id === known.id);
          saved = await saveVpsServer(getForm(latest ?? known), known?.id);
          updateServer(saved);
          onSaved();
        },
        (why) =>
          known
            ? t('Не удалось сохранить: {value0}', { value0: why })
            : t('Сервер не добавлен: {value0}', { value0: why }),
      );
      if (saved) await test(saved);
    },
    restore({ id, label }: VpsServer) {
      return run(
        `restore:${id}`,
        async () => {
          updateServer(await restoreVpsServer(id));
          showSuccess(t('{value0} снова в списке.', { value0: label }));
        },
        (why) => t('Не удалось вернуть: {value0}', { value0: why }),
      );
    },
    archive(server: VpsServer) {
      const { id, label } = server;
      return run(
        `archive:${id}`,
        async () => {
          await archiveVpsServer(id);
          // Sets the archive time locally, which moves the server from `servers` to `archived`
          // without another request.
          updateServer({ ...server, archivedAt: Date.now() });
          showSuccess(
            t('{value0} перенесён в архив. Ничего не удалено — сервер можно вернуть.', {
              value0: label,
            }),
          );
        },
        (why) => t('Не удалось архивировать: {value0}', { value0: why }),
      );
    },
  };
}
