/*
 * Renders a list item that looks like a service row, but whose button leads to the settings page
 * for a new MCP server. It takes no props: the texts come from `sheetTabs`, and the navigation
 * callback comes from the workspace.
 */
import { Plus } from 'lucide-react';
import { useI18n } from '../../../i18n/I18nProvider';
import { Button } from '../../../shell/kit/Button';
import { IconTile } from '../../../shell/kit/IconTile';
import { Row } from '../../../shell/kit/Row';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import { NEW_SERVER, openServer } from '../../mcp/openServer';
import { NEW_SERVER_TEXTS } from './sheetTabs';

/** Opens the settings page that adds MCP servers. */
export function NewServerRow() {
  const { t } = useI18n();
  const { callbacks } = useWorkspace();
  // Also part of the button's accessible name, because "Добавить" alone would not say what is
  // added.
  const name = t(NEW_SERVER_TEXTS.name);
  return (
    <Row
      as="li"
      className="app-row"
      mark={
        <IconTile color="#475569">
          <Plus />
        </IconTile>
      }
      title={<strong>{name}</strong>}
      note={t(NEW_SERVER_TEXTS.hint)}
      actions={
        <Button
          size="sm"
          className="app-row__action app-row__action--connect"
          aria-label={`${t('Добавить')}: ${name}`}
          onClick={() => openServer(callbacks.onOpenSettings, NEW_SERVER)}
        >
          {t('Добавить')}
        </Button>
      }
    />
  );
}
