import { type ComponentType, type LazyExoticComponent, lazy } from 'react';
import { loadLater } from '../../engine/loading/firstScreen';

/** A component that its file exports by name, loaded when it is first drawn. */
export function lazyNamed<Name extends string, Props>(
  load: () => Promise<{ [Export in Name]: ComponentType<Props> }>,
  name: Name,
): LazyExoticComponent<ComponentType<Props>> {
  return lazy(async () => ({ default: (await loadLater(load))[name] }));
}
