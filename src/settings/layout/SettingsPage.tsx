/*
 * Loads the component of a settings tab when it is first rendered and shows a skeleton until it
 * arrives. Components are kept per tab for the life of the module.
 */
import { type ComponentType, lazy, Suspense } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { RevealWhenLoaded } from '../../shell/kit/RevealWhenLoaded';
import { Skeleton } from '../../shell/kit/Skeleton';
import type { SettingsPageProps } from '../../shell/screens/settingsPageProps';
import { findTab } from '../pages';

/**
 * `lazy` has to run once per tab. A new lazy component on each render would be a new type to
 * React, which would remount the page and lose its state.
 */
const pageComponents = new Map<string, ComponentType<SettingsPageProps>>();

function getPageComponent(tab: string): ComponentType<SettingsPageProps> | undefined {
  const load = findTab(tab)?.load;
  // Nothing is stored for a tab without a loader, so the result is undefined. The loader resolves
  // to the component itself, while `lazy` expects a module with a `default`, hence the wrapping.
  if (load && !pageComponents.has(tab)) {
    pageComponents.set(
      tab,
      lazy(async () => ({ default: await load() })),
    );
  }
  return pageComponents.get(tab);
}

/** Loads and renders a settings tab. Renders nothing for an unknown tab. */
export function SettingsPage({ tab, advanced }: { tab: string } & SettingsPageProps) {
  const { t } = useI18n();
  const Page = getPageComponent(tab);
  if (!Page) return null;
  return (
    <RevealWhenLoaded key={tab}>
      <Suspense fallback={<Skeleton label={t('Загружаем…')} />}>
        <Page advanced={advanced} />
      </Suspense>
    </RevealWhenLoaded>
  );
}
