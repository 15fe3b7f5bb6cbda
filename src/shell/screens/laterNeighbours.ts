/*
 * Passes calls on to functions of other areas and loads their modules only when a call needs them.
 * Each wrapper awaits a dynamic import and then calls the export of the same name with the same
 * arguments. Callers therefore get a promise, which also rejects when the module cannot load. The
 * imports at the top are types and load no code.
 */
import type { EngineState } from '../engineState/types';
import type { MessagePlace } from './neighbours';

/** The neighbours that nobody asks at once. Like the later screens they lie in a file of their own. */

export const openLiveScreenForBot = async (botId?: string) =>
  (await import('../../computers/layer/liveTarget')).openLiveScreenForBot(botId);

export const loadTelegramBridgeStatus = async () =>
  (await import('../../account/computer/telegramBridge')).loadTelegramBridgeStatus();

export const openTelegramBridgeSettings = async () =>
  (await import('../../account/computer/openTelegramBridgeSettings')).openTelegramBridgeSettings();

export const findBest = async (botId: string) =>
  (await import('../../computers/core/places')).findBest(botId);

export const mirrorSurfaceToBinding = async (surface: string, botId: string) =>
  (await import('../../computers/core/places')).mirrorSurfaceToBinding(surface, botId);

export const showMessage = async (engine: EngineState, place: MessagePlace) =>
  (await import('../../chat/tools/bookmarks/openBookmark')).showMessage(engine, place);
