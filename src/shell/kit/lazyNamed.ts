/*
 * Adapts a named component export to React's `lazy()`, which expects a module with a default
 * export, and loads it through `loadAfterFirstScreen`.
 */
import { type ComponentType, type LazyExoticComponent, lazy } from 'react';
import { loadAfterFirstScreen } from '../../engine/loading/firstScreen';

type PropsOf<View> = View extends (props: infer Props) => unknown ? Props : never;

/** Like `React.lazy()`, but for a component that its file exports by name. */
export function lazyNamed<
  Name extends string,
  Module extends { [Export in Name]: (props: never) => unknown },
>(
  load: () => Promise<Module>,
  name: Name,
): LazyExoticComponent<ComponentType<PropsOf<Module[Name]>>> {
  return lazy(async () => {
    // Typed as `unknown` first, because the constraint on `Module` only promises a function with
    // `never` props.
    const view: unknown = (await loadAfterFirstScreen(load))[name];
    return { default: view as ComponentType<PropsOf<Module[Name]>> };
  });
}
