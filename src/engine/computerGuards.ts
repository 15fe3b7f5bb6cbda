/*
 * Works out where a bot or thread works, which approval mode applies and whether a change of
 * either is possible now. The effective settings weigh a thread's choice against that of its bot,
 * and the readiness functions turn engine state into a state with a translated label. The refusal
 * functions build on both and return a reason or null. In each function the first check that
 * applies gives the answer, so the order of the checks decides what the user reads.
 */
import { translate } from '../i18n/translate';
import { onCloudHost } from './client/addresses';
import { hasDesktopBridge } from './desktopBridge';
import type { EngineConfig, ProviderInstance } from './records/providerTypes';
import type { ApprovalMode, Bot, ComputerRow, Thread } from './records/types';

export type WorkSurface = 'chat' | 'browser' | 'local' | 'auto' | 'vm' | 'cloud';

export interface SurfaceReadiness {
  state: 'ready' | 'pending' | 'blocked' | 'unknown';
  label: string;
  /**
   * True only for `ready`. The four functions below keep both fields in step, so create values
   * through them.
   */
  available: boolean;
}

export const surfaceReady = (label: string): SurfaceReadiness => ({
  state: 'ready',
  label,
  available: true,
});
export const surfacePending = (label: string): SurfaceReadiness => ({
  state: 'pending',
  label,
  available: false,
});
export const surfaceBlocked = (label: string): SurfaceReadiness => ({
  state: 'blocked',
  label,
  available: false,
});
export const surfaceUnknown = (label: string): SurfaceReadiness => ({
  state: 'unknown',
  label,
  available: false,
});

/** Returns the work place that the thread has chosen, or else that of its bot. */
export function effectiveSurface(bot: Bot, thread?: Thread): WorkSurface {
  if (thread?.surface) return thread.surface;
  // The bot's setting `off` corresponds to the surface `chat`. A bot without a setting gets
  // `auto`.
  return bot.computer === 'off' ? 'chat' : (bot.computer ?? 'auto');
}

/**
 * A thread's `autoApprove` ranks above the bot's explicit mode: with `ask` on the bot and the flag
 * on the thread, the result is `auto`. If nothing is set on either, the result is `full`.
 */
export function effectiveApprovalMode(
  bot: Pick<Bot, 'approvalMode' | 'autoApprove'>,
  thread?: Thread,
): ApprovalMode {
  if (thread?.approvalMode) return thread.approvalMode;
  if (thread?.autoApprove) return 'auto';
  return bot.approvalMode ?? (bot.autoApprove ? 'auto' : 'full');
}

export function browserReadiness(
  bot: Bot,
  instance: ProviderInstance | undefined,
  config: EngineConfig | null,
  configError?: string | null,
): SurfaceReadiness {
  // Without a configuration, an error means that the check failed. No error means that the answer
  // is still to come, so the state is pending and not unknown.
  if (!config) {
    return configError
      ? surfaceUnknown(translate('Не удалось проверить готовность браузера'))
      : surfacePending(translate('Проверяем готовность браузера…'));
  }
  const engine = config.browserEngine;
  // Only an explicit `false` blocks. A missing value counts as enabled, unlike a missing engine
  // below.
  if (config.features?.browser === false) {
    return surfaceBlocked(translate('Отключён в настройках сервера'));
  }
  // Must stay before the engine check, which would report a running install as a missing engine.
  if (engine?.installing) return surfacePending(translate('Устанавливается…'));
  if (engine?.kind !== 'engine' || engine.noChrome) {
    return surfaceBlocked(translate('Движок браузера не установлен'));
  }
  if (instance?.capabilities?.browserMcp === false) {
    return surfaceBlocked(translate('Текущая модель не поддерживает браузер'));
  }
  if (bot.toolsOff?.includes('browser')) {
    return surfaceBlocked(translate('Инструменты браузера отключены для этого бота'));
  }
  return surfaceReady(translate('Готово'));
}

function localRowReadiness(state: ComputerRow['state']): SurfaceReadiness {
  switch (state) {
    case 'ready':
      return surfaceReady(translate('Готово'));
    case 'starting':
      return surfacePending(translate('Запускается…'));
    case 'asleep':
      return surfacePending(translate('Компьютер спит'));
    case 'unreachable':
      return surfaceBlocked(translate('Недоступно'));
    default:
      return surfaceUnknown(translate('Готовность компьютера не подтверждена'));
  }
}

/**
 * True if a page of the cloud runs in a normal browser. It can reach the user's computer only
 * through the desktop app.
 */
export function isCloudPageWithoutDesktop(): boolean {
  return onCloudHost() && !hasDesktopBridge();
}

/** `approvalMode` is the effective mode of the bot or thread that is shown. */
export function localComputerReadiness(
  row: ComputerRow | undefined,
  instance: ProviderInstance | undefined,
  approvalMode: ApprovalMode,
  computersError?: string | null,
  isCloudWebOnly = isCloudPageWithoutDesktop(),
): SurfaceReadiness {
  const isLocal = row?.kind === 'local' || (row?.kind === 'auto' && row.autoKind === 'local');
  // A ready local computer passes even on the cloud page, but still has to meet the model checks
  // below. For any other row this label wins over theirs.
  if (isCloudWebOnly && !(isLocal && row.state === 'ready')) {
    return surfaceUnknown(translate('Только в приложении Tolva на Mac'));
  }
  // `false` blocks, `full-access` blocks unless the mode is `full`, and a missing value passes.
  const screenTools = instance?.capabilities?.localComputerMcp;
  if (screenTools === false) {
    return surfaceBlocked(translate('Текущая модель не поддерживает экран этого компьютера'));
  }
  if (screenTools === 'full-access' && approvalMode !== 'full') {
    return surfaceBlocked(translate('Для этой модели нужен режим «Полный доступ»'));
  }
  if (isLocal) return localRowReadiness(row.state);
  // Only `auto` rows that did not resolve to `local` get here. With `browser` the screen is merely
  // unchecked; any other kind, or none, is blocked.
  if (row?.kind === 'auto') {
    return row.autoKind === 'browser'
      ? surfaceUnknown(translate('Экран этого Mac ещё не проверен'))
      : surfaceBlocked(translate('Драйвер экрана этого компьютера не подключён'));
  }
  return surfaceUnknown(
    !row && computersError
      ? translate('Не удалось проверить готовность компьютера')
      : translate('Готовность компьютера не подтверждена'),
  );
}

/** With a Mac of the user online, "this computer" is ready although its screen was never used. */
export const withOnlineMac = (
  localComputer: SurfaceReadiness,
  isMacOnline: boolean,
): SurfaceReadiness =>
  isMacOnline && localComputer.state !== 'blocked'
    ? surfaceReady(translate('В сети'))
    : localComputer;

/** Returns why the bot or thread cannot switch to `surface` now, or null. */
export function surfaceChangeRefusal(
  bot: Bot,
  thread: Thread | undefined,
  surface: WorkSurface,
  browser: SurfaceReadiness,
  localComputer: SurfaceReadiness,
  scope: 'bot' | 'thread' = 'bot',
): string | null {
  const isForBot = scope === 'bot';
  // A thread surface without a source counts as pinned too. Only the source `auto` lets the bot's
  // setting change.
  if (isForBot && thread?.surface && thread.surfaceSource !== 'auto') {
    return translate(
      'В этом диалоге закреплено своё место работы. Чтобы изменить настройку бота, откройте основной чат.',
    );
  }
  if (!isForBot && surface === 'chat') {
    return translate('Отдельный диалог может использовать браузер, компьютер или настройку бота.');
  }
  // For a change of the bot the thread is left out, so a thread in `auto` mode does not stop its
  // bot from moving to `local`.
  if (surface === 'local' && effectiveApprovalMode(bot, isForBot ? undefined : thread) === 'auto') {
    return translate(
      'Сначала явно выберите «Спрашивать» или «Полный доступ». Режим «Авто-рутина» сам не меняется.',
    );
  }
  // Only `browser` and `local` depend on readiness; `vm`, `cloud` and `auto` pass whatever the two
  // arguments say.
  if (surface === 'browser' && !browser.available) return browser.label;
  if (surface === 'local' && !localComputer.available) return localComputer.label;
  // A busy bot can still switch if the target is `chat` or if its `browser` is anything but
  // `false`.
  if (isForBot && bot.busy && bot.browser === false && surface !== 'chat') {
    return translate(
      'Дождитесь конца текущего действия: сейчас нельзя изменить доступ к браузеру.',
    );
  }
  if (!isForBot && thread?.busy) {
    return translate('Дождитесь конца текущего действия в этом диалоге.');
  }
  return null;
}

/** Returns why the approval mode of the bot or thread cannot become `mode` now, or null. */
export function approvalChangeRefusal(
  bot: Bot,
  thread: Thread | undefined,
  mode: ApprovalMode,
  instance: ProviderInstance | undefined,
  scope: 'bot' | 'thread' = 'bot',
): string | null {
  // With the scope `thread` but no thread there is no owner, so this check passes and the bot's
  // surface is used below.
  const owner = scope === 'bot' ? bot : thread;
  if (owner?.approvalMode === 'custom') {
    return translate('Особые права можно изменить только в приложении для компьютера.');
  }
  const surface = effectiveSurface(bot, scope === 'bot' ? undefined : thread);
  const needsFullAccess = instance?.capabilities?.localComputerMcp === 'full-access';
  // The surface `auto` passes, because it is not resolved to a particular computer here.
  if (mode === 'ask' && surface === 'local' && needsFullAccess) {
    return translate(
      'На этом компьютере модели нужен «Полный доступ». Сначала выберите другое место работы.',
    );
  }
  return null;
}
