/*
 * Turns a model choice into what a request needs: the created model, its option, its context
 * window and what its protocol takes. Each step feeds the next, and the first one to throw rejects
 * the whole call, so a caller never gets a partly filled result.
 */
import type { Workspace } from '../../context';
import { resolveModelSelection } from '../../integrations/models/modelEfforts';
import { ModelError } from '../../integrations/models/modelErrors';
import { createModel, readContextWindow } from '../../integrations/models/modelServer';
import { acceptsPdfs, protocolOf } from '../../integrations/models/protocols';
import { findModel, modelServerAccess } from '../../integrations/models/providers';
import { timeoutsFor } from '../../integrations/models/responseTimeouts';
import { requireHostAccess } from '../../integrations/networkAccess';
import type { ModelSelection } from '../../wire';

/**
 * Opens the selected model for requests and reads the size of its context window. Throws if it is
 * no longer connected.
 */
export async function openSelectedModel(w: Workspace, choice: ModelSelection) {
  const found = findModel(w, choice);
  if (!found) {
    const text = 'The model “{model}” is not connected. Connect it again, or choose another one.';
    throw new ModelError(text, { model: choice.model });
  }
  const { provider, option } = found;
  const access = modelServerAccess(w, provider);
  await requireHostAccess(w, new URL(access.url).hostname);
  const contextWindow = await readContextWindow(access, option);
  const { name, effort } = resolveModelSelection(option, choice);
  // Timeouts from the settings replace the computed ones as a whole.
  const timeout = w.settings.modelTimeouts ?? timeoutsFor(access.url, effort);
  return {
    model: createModel(access, name, contextWindow, timeout),
    option,
    contextWindow,
    protocol: protocolOf(access),
    takesPdfs: acceptsPdfs(access),
  };
}
