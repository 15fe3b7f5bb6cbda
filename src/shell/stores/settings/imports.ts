/*
 * Finds what can be imported from other assistants and runs the imports. `detectImports` sends
 * three independent requests and turns their outcomes into one write, so that the screen never
 * sees half of a finished detection. The other actions change something on the engine first and
 * then detect again through `detectAfter`, which keeps the lists in step with what is left to
 * import.
 */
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

/**
 * Status 403 is how the engine denies these requests to a client on another computer.
 */
const isRefused = (error: unknown) => error instanceof EngineError && error.status === 403;

export function importErrorText(error: unknown): string {
  return isRefused(error)
    ? translate('Импорт доступен только на компьютере, где запущен Tolva.')
    : engineErrorText(error);
}

const getResult = <Value>(result: PromiseSettledResult<Value>) =>
  result.status === 'fulfilled' ? result.value : null;

/**
 * A rejected request is not shown as an error. It only means that this page runs on another
 * computer than the engine.
 */
const getErrorText = (result: PromiseSettledResult<unknown>) =>
  result.status === 'fulfilled' || isRefused(result.reason) ? null : importErrorText(result.reason);

/** Whether the engine does not support this assistant. It may still find others. */
const isUnknown = (result: PromiseSettledResult<unknown>) =>
  result.status === 'rejected' &&
  result.reason instanceof EngineError &&
  result.reason.status === 404;

/**
 * Creates the actions that find and import the data of other assistants on the engine's computer.
 */
export function createImportActions(
  api: EngineClient,
  store: DataStore<SettingsValues>,
): Pick<SettingsStore, 'detectImports' | 'importSetup' | 'connectGrok' | 'importGrokPart'> {
  async function detectImports(): Promise<void> {
    const write = store.beginWrite('imports');
    write({ importLoading: true, importError: null, grokError: null });
    // `allSettled` keeps the answers that did arrive when another request fails. With `all`, one
    // failure would discard them and leave `importLoading` set.
    const [detection, grok, connector] = await Promise.allSettled([
      getSetupDetection(api),
      getGrokLook(api),
      getGrokConnector(api),
    ]);
    // The connector request is left out, so a 403 from it alone does not set `webOnly`.
    const webOnly = [detection, grok].some(
      (result) => result.status === 'rejected' && isRefused(result.reason),
    );
    // A single error field covers both Grok requests. A 404 from the look gives null, whatever the
    // connector answers; another failure of the look comes first; only if the look succeeds does
    // the connector's error count. For example, a found look with a connector that fails with 500
    // keeps `grok` and sets `grokError`.
    write({
      webOnly,
      detection: getResult(detection),
      importError: getErrorText(detection),
      grok: getResult(grok),
      grokError: isUnknown(grok)
        ? null
        : getErrorText(grok.status === 'rejected' ? grok : connector),
      connector: webOnly ? null : getResult(connector),
      importLoading: false,
    });
  }

  // The change is already running when it is passed in. If it rejects, no detection follows and
  // the caller gets the error; a failed detection does not reject, because its errors go to the
  // store.
  async function detectAfter<Result>(change: Promise<Result>): Promise<Result> {
    const result = await change;
    await detectImports();
    return result;
  }

  return {
    detectImports,
    importSetup: (...choice) => detectAfter(importSetup(api, ...choice)),
    // The engine's answer is dropped here, since the action promises no value.
    connectGrok: async () => {
      await detectAfter(connectGrok(api));
    },
    importGrokPart: (...part) => detectAfter(importGrokPart(api, ...part)),
  };
}
