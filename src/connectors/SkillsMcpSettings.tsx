/*
 * Lays out the page and gives its sections one shared state. The object from `useSkillsMcp`
 * carries the running action, the notice, the reload and the root element, so an action in one
 * section disables the buttons and sets the notice for the whole page.
 */
import { useI18n } from '../i18n/I18nProvider';
import { PageTitle } from '../shell/kit/PageTitle';
import { RefreshButton } from '../shell/kit/RefreshButton';
import { McpServers } from './mcp/McpServers';
import { BotSkills } from './skills/BotSkills';
import { SharedLibrary } from './skills/SharedLibrary';
import { SkillsOffNote } from './skills/SkillsOffNote';
import { useSkillFile } from './skills/useSkillFile';
import { useSkillsMcp } from './useSkillsMcp';
import './SkillsMcpSettings.css';

/** The settings page for the skills of each bot, the shared skill library and the MCP servers. */
export function SkillsMcpSettings() {
  const { t } = useI18n();
  const page = useSkillsMcp();
  // Created here and not in a section, because the bot's skills and the shared library both work
  // with the same open file.
  const file = useSkillFile(page);
  // `busy` is null when nothing runs. Any action disables the refresh button, but just "update"
  // makes it show loading.
  const { notice, busy } = page;
  return (
    <div
      ref={page.root}
      role="tabpanel"
      aria-label={t('Навыки и MCP')}
      className="settings-panel"
      data-skills-mcp-r12=""
    >
      <PageTitle
        isSection
        title={t('Навыки и MCP')}
        description={t(
          'Навыки ботов, общая библиотека и ваши MCP-серверы. Ничего не удаляется — только выключается или скрывается.',
        )}
        action={
          <RefreshButton
            disabled={busy !== null}
            isLoading={busy === 'update'}
            onRefresh={page.reload}
          />
        }
      />
      {notice && (
        <p
          role={notice.tone === 'error' ? 'alert' : 'status'}
          className="skills-mcp__notice"
          data-skills-r12-notice={notice.tone}
        >
          {notice.text}
        </p>
      )}
      <SkillsOffNote />
      <BotSkills page={page} file={file} />
      <SharedLibrary page={page} file={file} />
      <McpServers page={page} />
    </div>
  );
}
