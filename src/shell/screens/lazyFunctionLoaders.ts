/*
 * Each function imports the module that does the work when it is called, and passes its arguments
 * on. The module cache returns the same instance on later calls, so state inside such a module
 * survives between them. If an import fails, the promise of the caller rejects.
 */
import type { EngineState } from '../engineState/types';
import type { MessageLocation } from './lazyFunctions';

/**
 * The imports behind `lazyFunctions`. They are in a file of their own, which the first screen
 * does not load.
 */

export const openLiveScreenForBot = async (botId?: string) =>
  (await import('../../computers/layer/openLiveScreen')).openLiveScreenForBot(botId);

export const loadTelegramBridgeStatus = async () =>
  (await import('../../account/computer/telegramBridge')).loadTelegramBridgeStatus();

export const openTelegramBridgeSettings = async () =>
  (await import('../../account/computer/openTelegramBridgeSettings')).openTelegramBridgeSettings();

/**
 * Takes only the bot, because `lazyFunctions` drops the engine argument before it calls this.
 */
export const findBest = async (botId: string) =>
  (await import('../../computers/shared/computerBinding')).findBest(botId);

export const mirrorSurfaceToBinding = async (surface: string, botId: string) =>
  (await import('../../computers/shared/computerBinding')).mirrorSurfaceToBinding(surface, botId);

export const showMessage = async (engine: EngineState, place: MessageLocation) =>
  (await import('../../chat/tools/bookmarks/openBookmark')).openMessage(engine, place);
