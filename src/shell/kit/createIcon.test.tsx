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
  ['as it is', {}],
  ['with measures and colours', { size: 14, strokeWidth: 1.5, color: 'red', fill: 'blue' }],
  ['with a class and a style', { className: 'mark mark--big', style: { top: 1 } }],
  ['with a name', { 'aria-label': 'Done', role: 'img' }],
  ['without a name after all', { 'aria-label': undefined }],
])('draws an icon %s like the library', (_, props) => {
  const Icon = createIcon(data);
  const [own, original] = [
    <Icon key="own" {...props} />,
    <Original key="library" {...props} />,
  ].map((icon) => render(icon).container.firstElementChild);
  expect(original?.querySelector('path')).not.toBeNull();
  expect(own?.isEqualNode(original ?? null)).toBe(true);
});
