/*
 * Checks which models an account offers, whether a model is tuned by variants or by effort levels,
 * and which variants may be used with it. The accounts are built with a single model, m, so that
 * each row of a table changes just one or two facts.
 */
import { expect, it } from 'vitest';
import type { ModelOption } from '../engine/records/providerTypes';
import { instanceModelOptions, isVariantAllowed, modelLevelChoice } from './instances';
import { makeInstance } from './testing/makeInstance';

const variants = (...ids: string[]) => ids.map((id) => ({ id, label: id }));
/**
 * The default model is empty, so a blank option ID leaves no model at all.
 */
const withModel = (option: Partial<ModelOption>, efforts?: string[]) =>
  makeInstance('one', 'One', {
    models: { default: '', options: [{ id: 'm', label: 'M', ...option }], efforts },
  });

it('uses the default model when an account lists none', () => {
  expect(instanceModelOptions(makeInstance('one'))).toEqual([{ id: 'sonnet', label: 'sonnet' }]);
  expect(instanceModelOptions(withModel({ id: '' }))).toEqual([]);
});

// A lone "default" is no real choice, so the second row falls through to the model's own efforts.
it.each([
  [{ variants: variants('default', 'fast'), efforts: ['low'] }, ['low'], 'variant'],
  [{ variants: variants('default'), efforts: ['low'] }, undefined, 'effort'],
  [{}, ['low'], 'effort'],
  [{}, undefined, 'none'],
])(
  'offers the level choice for the model %j with the account efforts %j: %s',
  (option, efforts, kind) => {
    expect(modelLevelChoice(withModel(option, efforts), 'm').kind).toBe(kind);
  },
);

// "default" is refused next to a real variant but accepted when it is the only one listed.
it.each([
  [variants('default', 'fast'), 'fast', true],
  [variants('default', 'fast'), 'default', false],
  [variants('default'), 'default', true],
  [variants('default'), 'fast', false],
  [undefined, 'anything', true],
])('with the variants %j, allows the variant %s: %s', (listed, variant, isAllowed) => {
  expect(isVariantAllowed(withModel({ variants: listed }), 'm', variant)).toBe(isAllowed);
});
