import { translate } from '../../i18n/translate';
import { type KovaDiscovery, normalizeKovaDiscovery } from './kovaRecords';

/**
 * Returns sample bots, for pages whose engine cannot read the data folder of Kova. They show what
 * an import looks like, but cannot be imported.
 */
export function kovaDemoDiscovery(): KovaDiscovery {
  const [sales, care, ops] = ['sales', 'care', 'ops'].map((one) => translate(`mig.kv_demo_${one}`));
  const bot = (
    name: string,
    section: string | undefined,
    role: string,
    [threads_count, routines_count, skills_count]: [number, number, number],
    soul_drift = false,
  ) => ({
    id: `demo-${name.toLowerCase()}`,
    name,
    section,
    title: translate(`mig.kv_demo_role_${role}`),
    threads_count,
    routines_count,
    skills_count,
    soul_drift,
  });
  const bots = [
    bot('Nova', sales, 'sales', [42, 2, 3]),
    bot('Atlas', sales, 'leads', [18, 1, 1], true),
    bot('Iris', care, 'care', [65, 3, 2]),
    bot('Orion', ops, 'ops', [9, 4, 5]),
  ];
  const departments = [sales, care, ops].map((name) => ({ name }));
  return normalizeKovaDiscovery({ source_dir_hash: 'demo', departments, bots }, 'demo');
}
