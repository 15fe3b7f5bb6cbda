/*
 * Stores the newly selected thread in tab storage; a null selection leaves the stored one in
 * place.
 */
import type { InnerContext } from '../context';
import { saveOpenThread } from '../threads/openThread';
import { watch } from '../watch';

export function keepOpenThread({ core, outside }: InnerContext): () => void {
  return watch(core, ['selection'], ({ selection }) => {
    if (selection) saveOpenThread(selection, outside.tab);
  });
}
