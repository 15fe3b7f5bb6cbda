import type { EngineClient } from '../../../engine/client/EngineClient';
import {
  connectGrok,
  getGrokConnector,
  getGrokLook,
  getSetupDetection,
  importGrokPart,
  importSetup,
} from '../../../engine/endpoints/setupImport';
import { EngineError } from '../../../engine/errors';
import { engineErrorText } from '../../../engine/errorTexts';
import { translate } from '../../../i18n/translate';
import type { DataStore } from '../dataStore';
import type { SettingsStore, SettingsValues } from '../types';

const isRefused = (error: unknown) => error instanceof EngineError && error.status === 403;

export function importErrorText(error: unknown): string {
  return isRefused(error)
    ? translate('Импорт доступен только на компьютере, где запущен Tolva.')
    : engineErrorText(error);
}

const answerOf = <Value>(result: PromiseSettledResult<Value>) =>
  result.status === 'fulfilled' ? result.value : null;

/** A refusal is no error to show: it only says that this page runs on another computer. */
const errorOf = (result: PromiseSettledResult<unknown>) =>
  result.status === 'fulfilled' || isRefused(result.reason) ? null : importErrorText(result.reason);

/** An engine may look for other assistants and know nothing of this one. */
const isUnknown = (result: PromiseSettledResult<unknown>) =>
  result.status === 'rejected' &&
  result.reason instanceof EngineError &&
  result.reason.status === 404;

/** What the engine finds on its own computer that could be brought over. */
export function createImportVerbs(
  api: EngineClient,
  store: DataStore<SettingsValues>,
): Pick<SettingsStore, 'detectImports' | 'importSetup' | 'connectGrok' | 'importGrokPart'> {
  async function detectImports(): Promise<void> {
    const write = store.begin('imports');
    write({ importLoading: true, importError: null, grokError: null });
    const [detection, grok, connector] = await Promise.allSettled([
      getSetupDetection(api),
      getGrokLook(api),
      getGrokConnector(api),
    ]);
    const webOnly = [detection, grok].some(
      (result) => result.status === 'rejected' && isRefused(result.reason),
    );
    write({
      webOnly,
      detection: answerOf(detection),
      importError: errorOf(detection),
      grok: answerOf(grok),
      grokError: isUnknown(grok) ? null : errorOf(grok.status === 'rejected' ? grok : connector),
      connector: webOnly ? null : answerOf(connector),
      importLoading: false,
    });
  }

  async function thenDetect<Result>(change: Promise<Result>): Promise<Result> {
    const result = await change;
    await detectImports();
    return result;
  }

  return {
    detectImports,
    importSetup: (...choice) => thenDetect(importSetup(api, ...choice)),
    connectGrok: async () => {
      await thenDetect(connectGrok(api));
    },
    importGrokPart: (...part) => thenDetect(importGrokPart(api, ...part)),
  };
}
