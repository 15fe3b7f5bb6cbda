/*
 * Loads the skills of the selected bot, the skills library and the list of MCP servers, and hands
 * a page these results together with a notice and the functions that act on them. A load starts on
 * mount and whenever the bot or the thread changes, and again after a successful action or a
 * manual reload. Actions share one `useAction` runner, whose running key also decides when the
 * focus may move. A request counter keeps an older, slower load from overwriting the result of a
 * newer one.
 */
import { useCallback, useEffect, useLayoutEffect, useRef, useState } from 'react';
import type { ApiResult } from '../engine/callApi';
import { offlineAsFailure } from '../engine/endpoints/callFeatureApi';
import { getMcpServerList, type McpServerList } from '../engine/endpoints/mcp';
import { VAULT_REF_RE } from '../engine/endpoints/mcpServerForm';
import {
  getBotSkills,
  getSkillsLibrary,
  type LibrarySkill,
  type SkillListing,
} from '../engine/endpoints/skillsLibrary';
import { getVaultSecretsMetadata } from '../engine/endpoints/vault';
import { useAction } from '../shell/kit/useAction';
import { useListFocus } from '../shell/kit/useListFocus';
import { useStore } from '../shell/kit/useStore';
import { useWorkspace } from '../shell/screens/useWorkspace';
import { engineErrorLine } from './engineErrorLine';

/**
 * Keeps the keyboard focus in the list. Disabled buttons take no focus, so `focusNext` focuses
 * its element only when no action is running.
 */
function useNextFocus(isBusy: boolean) {
  const root = useListFocus<HTMLDivElement>(isBusy, 'li, header, .page-title');
  const [nextSelector, focusNext] = useState<string | null>(null);
  // A selector set during an action stays stored, and the effect runs again once `isBusy` turns
  // false. Clearing it afterwards lets the same selector be requested again, because setting an
  // equal state would start no new effect.
  useLayoutEffect(() => {
    if (isBusy || nextSelector === null) return;
    root.current?.querySelector<HTMLElement>(nextSelector)?.focus();
    focusNext(null);
  }, [isBusy, nextSelector, root]);
  return { root, focusNext };
}

export interface Notice {
  tone: 'success' | 'error';
  text: string;
}

export interface VaultOption {
  id: string;
  label: string;
}

interface LoadedLists {
  /**
   * The bot that was selected when the load began. The hook compares it with the current bot and
   * returns null for `skills` if they differ, so one bot never shows the skills of another.
   */
  botId: string | undefined;
  /** Null if no bot is selected. */
  skills: ApiResult<SkillListing> | null;
  library: ApiResult<LibrarySkill[]>;
  servers: ApiResult<McpServerList>;
}

/** Loads the three lists of the page and runs its actions, one at a time. */
export function useSkillsMcp() {
  const { engine } = useWorkspace();
  const { api } = engine;
  const bot = useStore(engine, (state) => state.selectedBot);
  const threadId = useStore(engine, (state) => state.selection?.threadId);
  const [loaded, setLoaded] = useState<LoadedLists | null>(null);
  const [vaultOptions, setVaultOptions] = useState<VaultOption[]>([]);
  const [notice, setNotice] = useState<Notice | null>(null);
  const { running, run, error } = useAction();
  // A ref, because counting up must not cause a render and every running load has to see the
  // latest number.
  const latestRequest = useRef(0);
  const { root, focusNext } = useNextFocus(running !== null);

  const load = useCallback(async () => {
    latestRequest.current += 1;
    const request = latestRequest.current;
    // Read at the time of the call and not from the render, so a reload after an action uses the
    // current selection and `load` keeps its identity when the bot changes.
    const { selectedBot, selection } = engine.get();
    const botId = selectedBot?.id;
    // Not awaited: the lists don't wait for the vault, and a failed request only leaves the
    // options empty.
    void getVaultSecretsMetadata(api).then(
      (secrets) => setVaultOptions(secrets.filter(({ id }) => VAULT_REF_RE.test(id))),
      () => setVaultOptions([]),
    );
    const [skills, library, servers] = await Promise.all([
      botId ? offlineAsFailure(getBotSkills(api, botId, selection?.threadId)) : null,
      offlineAsFailure(getSkillsLibrary(api)),
      offlineAsFailure(getMcpServerList(api)),
    ]);
    // If load 1 ends after load 2 has begun, 1 is no longer the latest number and its lists are
    // dropped.
    if (request === latestRequest.current) setLoaded({ botId, skills, library, servers });
  }, [api, engine]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: each bot and each thread has lists of its own
  useEffect(() => void load(), [load, bot?.id, threadId]);

  /** Runs an action, shows its result and reloads the lists. Returns null after an error. */
  async function act<Value>(
    key: string,
    task: () => Promise<ApiResult<Value>>,
    successText: string | ((value: Value) => string),
  ): Promise<Value | null> {
    // Carries the value out of the callback. It stays null if the task gives a failed result.
    let returnValue: Value | null = null;
    await run(key, async () => {
      setNotice(null);
      const result = await offlineAsFailure(task());
      // A failed action ends here, so the lists on the page stay as they were.
      if (!result.ok) return setNotice(failureNotice(result));
      returnValue = result.value;
      setNotice({
        tone: 'success',
        text: typeof successText === 'string' ? successText : successText(result.value),
      });
      // Awaited inside the callback, so the action's work includes fetching the new lists.
      await load();
    });
    return returnValue;
  }

  return {
    root,
    focusNext,
    api,
    bot,
    skills: loaded?.botId === bot?.id ? loaded?.skills : null,
    library: loaded?.library,
    servers: loaded?.servers,
    vaultOptions,
    notice: error ? ({ tone: 'error', text: error } satisfies Notice) : notice,
    setNotice,
    /** Key of the running action. */
    busy: running,
    run,
    act,
    reload: () =>
      run('update', async () => {
        setNotice(null);
        await load();
      }),
  };
}

export type SkillsMcp = ReturnType<typeof useSkillsMcp>;

export const failureNotice = ({ status, error }: { status: number; error: string }): Notice => ({
  tone: 'error',
  text: engineErrorLine(status, error),
});
