/** A module that is loaded with its first use. A failed load is forgotten, so the next use tries again. */
export function loadOnce<Module>(load: () => Promise<Module>) {
  let loading: Promise<Module> | undefined;
  let loaded: Module | undefined;
  return {
    ifLoaded: () => loaded,
    load(): Promise<Module> {
      loading ??= load().then(
        (module) => {
          loaded = module;
          return module;
        },
        (error) => {
          loading = undefined;
          throw error;
        },
      );
      return loading;
    },
  };
}
