/*
 * Groups the connections of all imported agents by app and offers one button per group to connect
 * the app again. A click either runs the one-click connection or leads to the Apps page, and
 * `connect` records the outcome as a note under the row. A row counts as connected when its note
 * says so or when the settings store has a matching enabled server. The groups are computed again
 * when the document or the aggregator catalogue changes.
 */
import { Check } from 'lucide-react';
import { useEffect, useMemo, useState } from 'react';
import { useAggregatorCatalog } from '../../connectors/catalog/useAggregators';
import { setCatalogFocus } from '../../connectors/setup/catalogFocus';
import { findConnectorSpec } from '../../connectors/setup/findConnector';
import { connectOneClick, openProviderUrl } from '../../connectors/setup/oneClick';
import { emitPageEvent } from '../../engine/pageEvents';
import type { McpServer } from '../../engine/records/workspaceTypes';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { Row } from '../../shell/kit/Row';
import { useAction } from '../../shell/kit/useAction';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import {
  type ConnectorHubMatch,
  groupImportedConnections,
  type ImportedConnectionGroup,
} from '../converters/connectorMatch';
import { listConnectorEntries } from '../service/connectorEntries';
import type { ReviewDocument } from '../service/types';
import { Chip } from './Chip';

/**
 * Limits the agent names in a row. Further names are dropped without a hint, so four agents show
 * as three names.
 */
const MAX_NAMES = 3;

/**
 * Translation keys, resolved on render. The `Record` type makes the compiler demand a label as
 * soon as a provider is added to the match type.
 */
const providerLabels: Record<ConnectorHubMatch['provider'], string> = {
  native_oauth: 'mig.w2_via_direct',
  connect_hub: 'mig.w2_via_connect_hub',
  treg: 'mig.w2_via_treg',
  zapier: 'mig.w2_via_zapier',
  ifttt: 'mig.w2_via_ifttt',
  manual_mcp: 'mig.w2_via_manual',
};

/**
 * A server may carry the id of the connector in its `id` or in its `name`, so either one counts. A
 * disabled server doesn't, and a group without a spec never matches.
 */
const isConnectorOn = (
  servers: readonly McpServer[],
  { spec }: Pick<ImportedConnectionGroup, 'spec'>,
): boolean =>
  spec !== undefined &&
  servers.some(({ id, name, enabled }) => enabled && (id === spec.id || name === spec.id));

/** Returns the action that reconnects the app, with its label. */
function getAction({ match, spec }: ImportedConnectionGroup) {
  // One-click needs both the flag and a spec. With a spec alone, the button opens the card of the
  // app; without a spec, the user has to add the app by hand, even if the flag is set.
  if (match.one_click_available && spec) return ['one_click', 'mig.w2_connect_one'] as const;
  return spec
    ? (['open_card', 'mig.w2_open_card'] as const)
    : (['manual', 'mig.w2_add_manual'] as const);
}

/** Lists the apps that the imported agents used, so that the user can reconnect them. */
export function ImportConnectorsPanel({ doc }: { doc: Pick<ReviewDocument, 'agents'> }) {
  const { t } = useI18n();
  const workspace = useWorkspace();
  const { settingsStore, navigation } = workspace;
  const servers = useStore(settingsStore, (state) => state.mcpServers);
  const catalogue = useAggregatorCatalog();
  // biome-ignore lint/correctness/useExhaustiveDependencies: `listConnectorEntries()` depends on `catalogue`
  const groups = useMemo(
    () => groupImportedConnections(doc.agents, listConnectorEntries()),
    [doc, catalogue],
  );
  // `running` holds the slug passed to `run`. It disables the buttons of all rows, while only the
  // row with that slug shows the connecting label.
  const { running, run } = useAction();
  // Keyed by the slug of the match. `text` is a translation key, and `isOn` marks a connection as
  // done without waiting for the server list to show it.
  const [notes, setNotes] = useState<Record<string, { text: string; isOn?: boolean }>>({});
  const hasGroups = groups.length > 0;
  useEffect(() => {
    // The servers are needed only to mark rows as connected, so nothing is loaded when the import
    // has no connections.
    if (hasGroups) void settingsStore.loadMcpServers();
  }, [settingsStore, hasGroups]);
  // This return has to stay below the hooks, because React needs the same hooks in the same order
  // on each render, also when the groups change from none to some.
  if (!hasGroups) return null;

  const connect = (group: ImportedConnectionGroup) => {
    const { match, spec } = group;
    // The updater form merges into the latest notes. `showNote` can run after an await, when the
    // `notes` of this render may be out of date.
    const showNote = (text: string, isOn = false) =>
      setNotes((before) => ({ ...before, [match.slug]: { text, isOn } }));
    // The spec of the group only names the connector. The one-click call needs the entry found
    // here, and without it the click falls back to the Apps page.
    const connector = spec && findConnectorSpec(spec.id);
    return run(match.slug, async () => {
      if (!connector || !match.one_click_available) {
        // The focus is set before the event and the navigation, so it's already there when the
        // catalogue looks for it. An app without a spec has no card to highlight.
        if (spec) setCatalogFocus(spec.id);
        emitPageEvent('tolva:open-apps-589');
        // Opens the full catalogue of apps, because only there a single app can be highlighted.
        navigation.showClassic('apps');
        return showNote(spec ? 'mig.w2_opened_apps' : 'mig.w2_opened_manual');
      }
      // A rejected connection becomes `null`, which matches neither kind below and so ends in the
      // failure note instead of an error from `run`.
      const result = await connectOneClick(connector, workspace).catch(() => null);
      // A redirect only opens the sign-in page. The row isn't marked as connected yet, so its
      // button stays and the note tells the user to finish signing in.
      if (result?.kind === 'redirect') {
        openProviderUrl(result.url);
        showNote('mig.w2_signin_opened');
      } else if (result?.kind === 'enabled') showNote('mig.w2_connected', true);
      else showNote('mig.w2_connect_failed');
    });
  };

  return (
    <section className="seq83-panel" data-seq83-conn-panel={groups.length}>
      <header>
        <h3>{t('mig.w2_conn_title')}</h3>
        <p>
          {t('mig.w2_conn_sub', {
            value0: groups.length,
            value1: groups.filter(({ match }) => match.one_click_available).length,
          })}
        </p>
      </header>
      <ul className="rows">
        {groups.map((group) => {
          const { match, spec, connection, agentNames } = group;
          const note = notes[match.slug];
          // Either source is enough: the note covers a connection made just now, the server list
          // one that existed before or was loaded later.
          const isOn = note?.isOn || isConnectorOn(servers, group);
          const [action, actionText] = getAction(group);
          return (
            <Row
              key={`${match.slug} ${connection.source_id}`}
              as="li"
              isMultiline
              className="seq83-conn"
              data-seq83-conn={match.slug}
              data-seq83-conn-provider={match.provider}
              data-seq83-conn-oneclick={match.one_click_available ? '1' : '0'}
              title={<strong>{spec?.name ?? connection.name}</strong>}
              note={`${t(providerLabels[match.provider])} · ${t('mig.w2_used_by', { value0: agentNames.slice(0, MAX_NAMES).join(', ') })}`}
              actions={
                isOn ? (
                  <Chip look="ok" data-seq83-conn-state="on">
                    <Check aria-hidden="true" />
                    {t('mig.w2_connected')}
                  </Chip>
                ) : (
                  <Button
                    size="sm"
                    variant={action === 'one_click' ? 'primary' : 'secondary'}
                    disabled={running !== null}
                    data-seq83-conn-action={action}
                    onClick={() => connect(group)}
                  >
                    {t(running === match.slug ? 'mig.w2_connecting' : actionText)}
                  </Button>
                )
              }
            >
              {note && !isOn && (
                <small role="status" className="seq82-muted">
                  {t(note.text)}
                </small>
              )}
            </Row>
          );
        })}
      </ul>
      <small>{t('mig.w2_conn_safe')}</small>
    </section>
  );
}
