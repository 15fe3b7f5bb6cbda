/*
 * Calls `useProfileData` once and shares the result, so that refresh in the header and retry in
 * the map use the same load and loading flag.
 */
import { useI18n } from '../../i18n/I18nProvider';
import { TeamHead } from './TeamHead';
import { TeamMap } from './TeamMap';
import { useProfileData } from './useProfileData';

export function TeamView() {
  const { t } = useI18n();
  const data = useProfileData();
  return (
    <>
      <TeamHead title={t('Как работают боты')} data={data} />
      <TeamMap data={data} />
    </>
  );
}
