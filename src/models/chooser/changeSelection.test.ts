// @vitest-environment jsdom
import { expect, it } from 'vitest';
import { makeInstance } from '../testing/makeInstance';
import { option } from '../testing/renderWithModels';
import { changeLevel, changeModel } from './changeSelection';

/**
 * Builds variants whose label equals their id, because the tests compare ids only.
 */
const named = (...ids: string[]) => ids.map((id) => ({ id, label: id }));
const account = makeInstance('a', 'A', {
  models: {
    default: 'plain',
    options: [
      option('plain'),
      option('thinker', { efforts: ['low', 'high'] }),
      option('quick', { efforts: ['low'] }),
      option('host', { variants: named('default', 'nitro'), efforts: ['high'] }),
      option('odd', { variants: named('default'), efforts: ['high'] }),
    ],
  },
});

// The last column holds what survives the move. The level "high" is dropped for quick, which
// offers only "low", and host drops an effort even though it lists "high", because its variants
// take precedence. An unknown variant such as "floor" is dropped too.
it.each([
  ['thinker', { effort: 'high' }, { effort: 'high' }],
  ['quick', { effort: 'high' }, {}],
  ['plain', { effort: 'low', variant: 'nitro' }, {}],
  ['host', { effort: 'high', variant: 'nitro' }, { variant: 'nitro' }],
  ['host', { variant: 'floor' }, {}],
])('keeps the level for %s only if the model supports it', (model, old, kept) => {
  expect(changeModel(account, model, old)).toEqual({ instanceId: 'a', model, ...kept });
});

// Choosing "default" stores no level at all. A variant outlives a change of effort only on a model
// without variants: thinker keeps "x", while odd loses its "default" variant once "high" is set.
it.each([
  ['thinker', { effort: 'low' }, 'high', { effort: 'high' }],
  ['thinker', { effort: 'low', variant: 'x' }, 'default', { variant: 'x' }],
  ['host', { effort: 'high' }, 'nitro', { variant: 'nitro' }],
  ['host', { variant: 'nitro' }, 'default', {}],
  ['odd', { variant: 'default' }, 'high', { effort: 'high' }],
])('changes the level of %s', (model, old, level, expected) => {
  const current = { instanceId: 'a', model, ...old };
  expect(changeLevel(account, current, level)).toEqual({ instanceId: 'a', model, ...expected });
});
