/*
 * Stores a newly selected thread in tab storage and leaves the last stored one there when the
 * selection becomes null.
 */
import type { InnerContext } from '../context';
import { saveOpenThread } from '../threads/openThreadStorage';
import { watch } from '../watch';

export function autosaveOpenThread({ core, environment }: InnerContext): () => void {
  return watch(core, ['selection'], ({ selection }) => {
    if (selection) saveOpenThread(selection, environment.tab);
  });
}
