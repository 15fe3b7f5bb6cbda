/*
 * Changes where a bot or one of its threads works, and how far it may act without asking. Both
 * actions follow the same path: clear the old notice, find the bot, check the guards against the
 * current state, stop early if nothing would change, then save through `saveAndReload`. The
 * outcome is a boolean for the caller, and the explanation goes into the shared `notice`. The
 * scope decides whether the bot or the single thread is judged and saved, so it must be applied
 * alike in the checks, the comparison and the request.
 */
import type { StepUpGrant } from '../../../engine/client/requestCore';
import {
  approvalChangeRefusal,
  browserReadiness,
  localComputerReadiness,
  surfaceChangeRefusal,
  withOnlineMac,
} from '../../../engine/computerGuards';
import {
  setBotApproval,
  setBotSurface,
  setThreadApproval,
  setThreadSurface,
} from '../../../engine/endpoints/bots';
import { getErrorStatus } from '../../../engine/errors';
import { engineErrorText } from '../../../engine/errorTexts';
import type { ApprovalMode, Bot, Thread } from '../../../engine/records/types';
import { translate } from '../../../i18n/translate';
import {
  effectiveSurface,
  findComputerStatus,
  instanceOfSelection,
  surfaceLabel,
  taskOfThread,
} from '../screen/surfaceRules';
import type { EngineContext, SettingScope, Surface } from '../types';
import { effectiveApprovalMode } from './approvalRules';

/**
 * The caller supplies these two texts because their meaning depends on the setting being saved.
 * Other failures use the general text of the error.
 */
interface RefusalTexts {
  403: string;
  409: string;
}

/** A thread stores only these two choices. With any other choice it uses the setting of its bot. */
const ownThreadSurface = (surface: Surface) =>
  surface === 'local' || surface === 'browser' ? surface : null;

/**
 * Gives the choice that a new one is compared with. For a thread, a surface whose source is `auto`
 * does not count as chosen: with `local` from that source the result is `auto`, so picking `local`
 * by hand is still saved.
 */
const surfaceOfScope = (bot: Bot, task: Thread | undefined, scope: SettingScope): Surface => {
  if (scope === 'bot') return effectiveSurface(bot);
  return task?.surface && task.surfaceSource !== 'auto' ? task.surface : 'auto';
};

/** Creates the actions that set where a bot or a thread works and what it may do without asking. */
export function createAccessActions(context: EngineContext) {
  const { api, core } = context;

  const setNotice = (notice: string | null) => core.set({ notice });

  // Returns the literal `false`, so a caller can set the notice and end with the failed result in
  // one statement.
  function refuse(notice: string): false {
    setNotice(notice);
    return false;
  }

  // Sets the notice itself when the bot is gone, so callers only have to return false.
  function findBot(botId: string): Bot | undefined {
    const bot = core.get().allBots.find((other) => other.id === botId);
    if (!bot) setNotice(translate('Этот бот больше недоступен. Обновите данные.'));
    return bot;
  }

  /**
   * Saves, then reloads the bots and their status. It also reloads after a failure, because the
   * screen may be out of date.
   */
  async function saveAndReload(
    save: () => Promise<unknown>,
    savedText: () => string,
    refusals: RefusalTexts,
  ): Promise<boolean> {
    // A function rather than a list of promises, because the requests must start after the save
    // has ended. Started earlier, they could bring back the old values.
    const reload = () => [context.actions.refreshBots(), context.actions.refreshSurfaceStatus()];
    try {
      await save();
      await Promise.all(reload());
      setNotice(savedText());
      return true;
    } catch (error) {
      // Waits for both reloads but ignores their failures, so the error of the `try` block stays
      // the one that is reported.
      await Promise.allSettled(reload());
      const status = getErrorStatus(error);
      return refuse(status === 403 || status === 409 ? refusals[status] : engineErrorText(error));
    }
  }

  return {
    /** `isMacOnline`: the caller knows of a Mac that can be "this computer". */
    async saveSurface(
      botId: string,
      threadId: string,
      scope: SettingScope,
      surface: Surface,
      isMacOnline = false,
    ): Promise<boolean> {
      setNotice(null);
      const bot = findBot(botId);
      if (!bot) return false;

      const isForBot = scope === 'bot';
      const { instances, surfaceStatus: status } = core.get();
      const task = taskOfThread(bot, threadId);
      const instance = instanceOfSelection(bot, task, instances);
      // For the bot scope the thread is left out here and in the status lookup below, so that
      // settings of the open thread do not influence a choice made for the bot.
      const mode = effectiveApprovalMode(bot, isForBot ? undefined : task);
      const row = findComputerStatus(
        status?.computers ?? [],
        botId,
        isForBot ? undefined : threadId,
      );
      const refusal = surfaceChangeRefusal(
        bot,
        task,
        surface,
        browserReadiness(bot, instance, status?.config ?? null, status?.configError),
        withOnlineMac(
          localComputerReadiness(row, instance, mode, status?.computersError),
          isMacOnline,
        ),
        scope,
      );
      // Null means that nothing stands in the way. This check precedes the comparison below, so
      // even an unchanged choice can be refused.
      if (refusal !== null) return refuse(refusal);

      // Choosing `local` again for a bot whose `browser` is exactly false still has to be sent,
      // although the surface is the same. An undefined `browser` does not count.
      const switchesBrowserOn = isForBot && surface === 'local' && bot.browser === false;
      if (surface === surfaceOfScope(bot, task, scope) && !switchesBrowserOn) return true;

      // Null makes the thread follow its bot. A choice of `auto` becomes null here, and the saved
      // text then says that the thread works like the bot.
      const ownSurface = ownThreadSurface(surface);
      return saveAndReload(
        () =>
          isForBot
            ? setBotSurface(api, botId, surface, bot.browser)
            : setThreadSurface(api, botId, threadId, ownSurface),
        () =>
          isForBot
            ? translate('Для бота выбрано: {value0}', { value0: surfaceLabel(surface) })
            : translate('Для этого диалога выбрано: {value0}', {
                value0: ownSurface ? surfaceLabel(ownSurface) : translate('Как у бота'),
              }),
        {
          403: translate('Сервер не разрешает это изменение в текущем рабочем пространстве.'),
          409: translate(
            'Состояние изменилось. Если бот выполняет действие, дождитесь его конца и повторите.',
          ),
        },
      );
    },

    /**
     * `grant` is the passkey confirmation that is required to give a bot more permissions.
     */
    async saveApproval(
      botId: string,
      threadId: string,
      scope: SettingScope,
      mode: ApprovalMode | null,
      confirmLocalAuto = false,
      grant?: StepUpGrant,
    ): Promise<boolean> {
      setNotice(null);
      const bot = findBot(botId);
      if (!bot) return false;

      const isForBot = scope === 'bot';
      // Null means "use the level of the bot", which makes sense for a thread only. It ends here
      // without a notice.
      if (isForBot && mode === null) return false;
      const task = taskOfThread(bot, threadId);
      if (mode !== null) {
        const instance = instanceOfSelection(bot, task, core.get().instances);
        const refusal = approvalChangeRefusal(bot, task, mode, instance, scope);
        if (refusal !== null) return refuse(refusal);
      }

      // A thread without a level of its own counts as null, so resetting such a thread returns
      // true without a request.
      const current = isForBot ? effectiveApprovalMode(bot) : (task?.approvalMode ?? null);
      if (mode === current) return true;

      // Looks at the surface that takes effect, so a thread that inherits `local` from its bot
      // needs the same consent as one that chose it.
      const isLocalAuto =
        mode === 'auto' && effectiveSurface(bot, isForBot ? undefined : task) === 'local';
      if (isLocalAuto && !confirmLocalAuto) {
        return refuse(
          translate(
            'Авто-рутина на этом компьютере требует явного согласия на автоматическое одобрение действий.',
          ),
        );
      }
      // An unconfirmed local `auto` has returned above, so `isLocalAuto` implies consent by now.
      // `auto` on another surface gives false.
      const isAcknowledged = mode === null || isLocalAuto;
      // One thread with `custom` rights is enough to make this false. A bot without threads gives
      // true.
      const appliesToAll = !bot.tasks.some((other) => other.approvalMode === 'custom');
      // Suppose thread A is `custom` and the open thread B has its own level `auto`. The bot
      // change then does not apply to all, so B is changed by a second request. If A is the open
      // thread, its `custom` rights are left alone.
      const changesThreadToo =
        !appliesToAll && Boolean(task?.approvalMode) && task?.approvalMode !== 'custom';

      const savedText = () => {
        if (mode === null) return translate('Диалог снова использует уровень доступа бота');
        if (!isForBot) return translate('Уровень доступа сохранён только для этого диалога');
        if (appliesToAll) return translate('Уровень доступа применён ко всем диалогам бота');
        return changesThreadToo
          ? translate(
              'Доступ сохранён для бота и текущего диалога. Особые права других диалогов не изменены.',
            )
          : translate('Доступ сохранён для бота. Особые права отдельных диалогов не изменены.');
      };

      return saveAndReload(
        async () => {
          if (!isForBot || mode === null) {
            await setThreadApproval(api, botId, threadId, mode, isAcknowledged, grant);
            return;
          }
          // The bot comes first: if this request fails, the thread is not touched. If only the
          // second one fails, the bot has already changed, and the reload after the failure brings
          // that to the screen.
          await setBotApproval(api, botId, mode, appliesToAll, isAcknowledged, grant);
          if (changesThreadToo) await setThreadApproval(api, botId, threadId, mode, isAcknowledged);
        },
        savedText,
        {
          403: translate(
            'Сервер не разрешает этот уровень доступа в текущем рабочем пространстве.',
          ),
          409: translate(
            'Действует отдельное разрешение или состояние изменилось. Повторите, когда закончится текущее действие.',
          ),
        },
      );
    },
  };
}
