import { useEffect, useState } from 'react';
import { setFallback, setModel } from '../../engine/endpoints/bots';
import { getModelGroups, saveModelGroup } from '../../engine/endpoints/usage';
import { EngineError } from '../../engine/errors';
import { normalizeFallback, normalizeModelSelection } from '../../engine/records/botSettings';
import { asRecord } from '../../engine/records/coerce';
import type { ModelGroup } from '../../engine/records/providerTypes';
import { storedValue } from '../../engine/storedValue';
import { translate } from '../../i18n/translate';
import { sharedBotFor } from '../../sharing/sharedBots';
import { getMainThreadId } from '../../shell/engineState/threads/bots';
import type { EngineState } from '../../shell/engineState/types';
import { mergeForm, mergeList } from '../../shell/kit/formEdits';
import { useAction } from '../../shell/kit/useAction';
import { useStore } from '../../shell/kit/useStore';

function readGroup(value: unknown): ModelGroup[] {
  const { id, name, botIds, modelSelection, fallback } = asRecord(value);
  if (typeof id !== 'string' || typeof name !== 'string' || !Array.isArray(botIds)) return [];
  return [
    {
      id,
      name,
      botIds: botIds.filter((botId) => typeof botId === 'string'),
      modelSelection: normalizeModelSelection(modelSelection),
      fallback: normalizeFallback(fallback),
    },
  ];
}

/** The model groups that are stored in this browser, for older engines that cannot store them. */
const localGroups = storedValue<ModelGroup[]>({
  key: 'tolva-460-model-groups',
  initial: [],
  read(text) {
    const stored: unknown = JSON.parse(text);
    return Array.isArray(stored) ? stored.flatMap(readGroup) : undefined;
  },
  write: (groups) => (groups.length > 0 ? JSON.stringify(groups) : null),
});

const isMissingRoute = (error: unknown) =>
  error instanceof EngineError && (error.status === 404 || error.status === 405);

/** Sets the models of all bots in the group. Resolves to the number of changed bots. */
async function applyGroup(engine: EngineState, group: ModelGroup): Promise<number> {
  const { botIds, modelSelection, fallback } = group;
  if (!modelSelection) return 0;
  const { bots, instances } = engine.get();
  let changed = 0;
  for (const botId of botIds) {
    const bot = bots.find(({ id }) => id === botId);
    if (!bot || sharedBotFor(bot, instances, bot.modelSelection?.instanceId)) continue;
    await setModel(engine.api, botId, getMainThreadId(bot), modelSelection, true);
    await setFallback(engine.api, botId, fallback);
    changed += 1;
  }
  await engine.refreshAll();
  return changed;
}

const addOrReplaceGroup = (groups: ModelGroup[], group: ModelGroup) => [
  ...groups.filter(({ id }) => id !== group.id),
  group,
];

/** Applies what the user has changed in a group to the group as it is now. */
const mergeGroup = (latest: ModelGroup, opened: ModelGroup, edited: ModelGroup): ModelGroup => ({
  ...mergeForm(latest, { before: opened, typed: edited }),
  botIds: mergeList(latest.botIds, opened.botIds, edited.botIds),
});

/**
 * Returns the model groups and the functions that change them. If the engine cannot store groups,
 * they are stored in this browser.
 */
export function useModelGroups(engine: EngineState) {
  const [own, setOwn] = useState<ModelGroup[]>([]);
  const stored = useStore(localGroups, (groups) => groups);
  const local = stored.filter(({ id }) => !own.some((group) => group.id === id));
  const [isUnsupported, setIsUnsupported] = useState(false);
  const [done, setDone] = useState<string | null>(null);
  const { running, run, error, setError } = useAction();

  /** Sends a request about groups. Resolves to false if the engine cannot store groups. */
  async function callEngine(call: () => Promise<unknown>): Promise<boolean> {
    if (isUnsupported) return false;
    try {
      await call();
      return true;
    } catch (failure) {
      if (!isMissingRoute(failure)) throw failure;
      setIsUnsupported(true);
      return false;
    }
  }

  const load = () =>
    run('load', () => callEngine(async () => setOwn(await getModelGroups(engine.api))));
  // biome-ignore lint/correctness/useExhaustiveDependencies: loads once, when the component mounts
  useEffect(() => void load(), []);

  function saveInBrowser(group: ModelGroup): void {
    if (localGroups.set(addOrReplaceGroup(local, group))) {
      const text =
        'Группа сохранена в этом браузере. «Применить к группе» обновит каждого бота напрямую.';
      setDone(translate(text));
    } else {
      const text =
        'Группа сохранена только до перезагрузки. Разрешите локальное хранилище, чтобы сохранить её.';
      setError(translate(text));
    }
  }

  /** `opened` is the group as it was before the user has changed it. Returns the saved group, or null. */
  async function save(opened: ModelGroup, edited: ModelGroup): Promise<ModelGroup | null> {
    setDone(null);
    let group = edited;
    let isStoredInEngine = false;
    const isSaved = await run('save', async () => {
      isStoredInEngine = await callEngine(async () => {
        const groups = await getModelGroups(engine.api);
        const latest = groups.find(({ id }) => id === edited.id);
        if (latest) group = mergeGroup(latest, opened, edited);
        await saveModelGroup(engine.api, group);
        setOwn(addOrReplaceGroup(groups, group));
      });
    });
    if (!isSaved) return null;
    if (isStoredInEngine) {
      localGroups.set(local.filter(({ id }) => id !== group.id));
      setDone(translate('Группа сохранена в Tolva.'));
    } else saveInBrowser(group);
    return group;
  }

  async function apply(group: ModelGroup): Promise<void> {
    setDone(null);
    let changed = 0;
    const isApplied = await run('apply', async () => {
      changed = await applyGroup(engine, group);
    });
    if (isApplied) setDone(translate('Модели применены к {value0} ботам', { value0: changed }));
  }

  function clear(): void {
    setError(null);
    setDone(null);
  }

  return { own, local, isUnsupported, running, error, done, save, apply, clear };
}
