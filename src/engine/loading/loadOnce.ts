/** Loads a module on its first use. After a failed load, the next use tries again. */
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
