/*
 * Turns a model choice into an opened model, together with the window, protocol and PDF support of
 * its access. The lookup comes first because it yields the provider, whose access the later steps
 * share.
 */
import type { Workspace } from '../../context';
import { ModelFailure } from '../../reach/models/failures';
import { readWishes } from '../../reach/models/levels';
import { openModel, readWindow } from '../../reach/models/modelServer';
import { patienceWith } from '../../reach/models/patience';
import { protocolOf, takesPdfs } from '../../reach/models/protocols';
import { accessTo, findModel } from '../../reach/models/providers';
import { needReachable } from '../../reach/neighbours';
import type { ModelSelection } from '../../wire';

/** The model that a choice names, ready to be asked, and how much it reads at once. */
export async function openChosen(w: Workspace, choice: ModelSelection) {
  const found = findModel(w, choice);
  if (!found) {
    const text = 'The model “{model}” is not connected. Connect it again, or choose another one.';
    throw new ModelFailure(text, { model: choice.model });
  }
  const { provider, option } = found;
  const access = accessTo(w, provider);
  // Awaited before the window is read: if this rejects, nothing further is asked and no model is
  // opened.
  await needReachable(w, new URL(access.url).hostname);
  const contextWindow = await readWindow(access, option);
  const { name, effort } = readWishes(option, choice);
  // A patience in the settings wins, even 0, since only null or undefined falls through to the
  // address and effort.
  const patience = w.settings.patience ?? patienceWith(access.url, effort);
  return {
    model: openModel(access, name, contextWindow, patience),
    option,
    contextWindow,
    protocol: protocolOf(access),
    takesPdfs: takesPdfs(access),
  };
}
