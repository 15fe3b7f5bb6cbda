/*
 * Renders each set of props with both `createIcon` and the library's component, then compares the
 * resulting elements. Both draw from the same icon data, so a difference can only come from how
 * they build the element.
 */
import { render } from '@testing-library/react';
import type { LucideIcon } from 'lucide-react';
import * as library from 'lucide-react/icons/circle-check';
import { expect, it } from 'vitest';
import createIcon from './createIcon';

const { default: Original, __iconData: data } = library as unknown as {
  default: LucideIcon;
  __iconData: Parameters<typeof createIcon>[0];
};

it.each([
  ['without properties', {}],
  ['with a size and colours', { size: 14, strokeWidth: 1.5, color: 'red', fill: 'blue' }],
  ['with a class and a style', { className: 'mark mark--big', style: { top: 1 } }],
  ['with a label', { 'aria-label': 'Done', role: 'img' }],
  ['with an undefined label', { 'aria-label': undefined }],
])('draws the same icon as the library %s', (_, props) => {
  const Icon = createIcon(data);
  const [own, original] = [
    <Icon key="own" {...props} />,
    <Original key="library" {...props} />,
  ].map((icon) => render(icon).container.firstElementChild);
  // Guards against a comparison of two empty icons, which would also be equal.
  expect(original?.querySelector('path')).not.toBeNull();
  // Compares attributes and children too, whatever the order of the attributes.
  expect(own?.isEqualNode(original ?? null)).toBe(true);
});
