/*
 * Turns a page id into its component and shows it, with a skeleton in its place until its code has
 * arrived. The lazy components are kept for the whole module, so a page that was opened before is
 * not fetched again.
 */
import { type ComponentType, lazy, Suspense } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { RevealWhenLoaded } from '../../shell/kit/RevealWhenLoaded';
import { Skeleton } from '../../shell/kit/Skeleton';
import type { SettingsPageProps } from '../../shell/screens/settingsPageProps';
import { findTab } from '../pages';

/**
 * Lives outside of rendering because lazy() returns a new component type on every call; made anew
 * in each render, it would have React remount the page and lose its state.
 */
const loaded = new Map<string, ComponentType<SettingsPageProps>>();

function pageOf(tab: string): ComponentType<SettingsPageProps> | undefined {
  const load = findTab(tab)?.load;
  if (load && !loaded.has(tab)) {
    loaded.set(
      tab,
      lazy(async () => ({ default: await load() })),
    );
  }
  return loaded.get(tab);
}

/** One page of the settings, loaded when it is first shown; nothing for an unknown one. */
export function SettingsPage({ tab, advanced }: { tab: string } & SettingsPageProps) {
  const { t } = useI18n();
  const Page = pageOf(tab);
  if (!Page) return null;
  return (
    <RevealWhenLoaded key={tab}>
      <Suspense fallback={<Skeleton label={t('Загружаем…')} />}>
        <Page advanced={advanced} />
      </Suspense>
    </RevealWhenLoaded>
  );
}
