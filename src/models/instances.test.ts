import { expect, it } from 'vitest';
import type { ModelOption } from '../engine/records/providerTypes';
import { instanceModelOptions, isVariantAllowed, modelLevelChoice } from './instances';
import { makeInstance } from './testing/makeInstance';

const variants = (...ids: string[]) => ids.map((id) => ({ id, label: id }));
const withModel = (option: Partial<ModelOption>, efforts?: string[]) =>
  makeInstance('one', 'One', {
    models: { default: '', options: [{ id: 'm', label: 'M', ...option }], efforts },
  });

it('takes the default for the only model where none is listed', () => {
  expect(instanceModelOptions(makeInstance('one'))).toEqual([{ id: 'sonnet', label: 'sonnet' }]);
  expect(instanceModelOptions(withModel({ id: '' }))).toEqual([]);
});

it.each([
  [{ variants: variants('default', 'fast'), efforts: ['low'] }, ['low'], 'variant'],
  [{ variants: variants('default'), efforts: ['low'] }, undefined, 'effort'],
  [{}, ['low'], 'effort'],
  [{}, undefined, 'none'],
])('offers for %j of an account with efforts %j: %s', (option, efforts, kind) => {
  expect(modelLevelChoice(withModel(option, efforts), 'm').kind).toBe(kind);
});

it.each([
  [variants('default', 'fast'), 'fast', true],
  [variants('default', 'fast'), 'default', false],
  [variants('default'), 'default', true],
  [variants('default'), 'fast', false],
  [undefined, 'anything', true],
])('judges of %j the variant %s: %s', (listed, variant, isAllowed) => {
  expect(isVariantAllowed(withModel({ variants: listed }), 'm', variant)).toBe(isAllowed);
});
