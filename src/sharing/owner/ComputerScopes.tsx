/*
 * Renders the switches, modes and name lists that make up one ComputerScopeChoice. The editor
 * keeps no copy of the choice: each control calls onChange with the whole value and one branch
 * replaced, and the parent passes the result back in. NamesField is the exception, since it holds
 * the typed text itself and sends up the parsed names. Those names are then checked against the
 * computer and the bot, and problems come back as notes in the hint of the field.
 */
import { Lock } from 'lucide-react';
import { useState } from 'react';
import { belongsToPrograms, isSystemFolder } from '../../engine/lentComputer';
import { useI18n } from '../../i18n/I18nProvider';
import { SettingsGroup } from '../../shell/kit/SettingsGroup';
import { TextField } from '../../shell/kit/TextField';
import type { ComputerScopeChoice } from '../sharePresets';
import { parseApps, parseFolders } from './lentNames';
import { ChoiceRow, Choices, ToggleRow } from './shareSheetRows';
import { useMissingNames } from './useMissingNames';

/** Adds the data attributes by which code outside the client finds a choice and its options. */
const withDataAttributes = <const T extends string>(
  name: string,
  options: { value: T; label: string }[],
) => ({
  className: 'r19-seg r19-seg--small seq88-seg',
  dataAttributes: { 'data-seq88-seg': name },
  options: options.map((option) => ({
    ...option,
    dataAttributes: { 'data-seq88-opt': `${name}:${option.value}` },
  })),
});

interface ComputerScopesEditorProps {
  /**
   * The bot for which folder and app names are looked up.
   */
  botId: string;
  value: ComputerScopeChoice;
  /**
   * Receives the complete choice, so the parent can store it as it is without merging.
   */
  onChange: (value: ComputerScopeChoice) => void;
}

/** Selects what the shared bot can do on the owner's computer. */
export function ComputerScopesEditor({ botId, value, onChange }: ComputerScopesEditorProps) {
  const { t } = useI18n();
  const { files, browser, apps, localAi, approval } = value;
  // The check expects forward slashes, so '~\AppData' is tested as '~/AppData'. The notes still
  // show the path as it was typed.
  const isClosed = (path: string) => belongsToPrograms(path.replaceAll('\\', '/'));
  // Feeds the note alone. The folders themselves stay in the choice and among the tags.
  const closedFolders = files.folders.filter(isClosed);
  // Named in a note only in read_write mode, since the limit on writing makes no difference to
  // guests who can only read.
  const systemFolders = files.folders.filter((path) => isSystemFolder(path.replaceAll('\\', '/')));
  // A closed folder already has a note saying that guests cannot open it, so it is not reported as
  // missing too. With '~/Leters, ~/.ssh', neither of them present, this leaves just '~/Leters'.
  const missingFolders = useMissingNames('folders', botId, files.folders).filter(
    (path) => !isClosed(path),
  );
  // Both lookups are hooks, so they are called on each render, even while the switch of their
  // section is off.
  const missingApps = useMissingNames('apps', botId, apps.allowed);
  // Each entry is either a sentence or false. The false ones are filtered out and the rest joined
  // with spaces into one hint, so the order here is the order in which the sentences are read. An
  // empty folder list gets its own sentence, so the hint explains what leaving the field blank
  // means.
  const folderNotes = [
    files.folders.length === 0 && t('seq88.cs_folders_all'),
    closedFolders.length > 0 &&
      t('Гости не откроют {folders}: там программы хранят настройки и ключи.', {
        folders: closedFolders.join(', '),
      }),
    files.mode === 'read_write' &&
      systemFolders.length > 0 &&
      t('В {folders} гости изменят не всё: программы системы закрыты для записи.', {
        folders: systemFolders.join(', '),
      }),
    missingFolders.length > 0 &&
      t('Не найдено на компьютере: {folders}.', { folders: missingFolders.join(', ') }),
  ];
  // The first sentence is always there, and the second is added while some app name is not found.
  const appNotes = [
    t('seq88.cs_apps_note'),
    missingApps.length > 0 &&
      t('К этому боту не подключено: {apps}.', { apps: missingApps.join(', ') }),
  ];
  // The details of a section are rendered only while its switch is on. Switching it off changes
  // nothing but the on flag, so the mode and the names stay in the choice and are back when it is
  // switched on again.
  return (
    <SettingsGroup title={t('seq88.cs_title')} testId="seq88-scopes">
      <section data-seq88-scope="files">
        <ToggleRow
          label={t('seq88.cs_files')}
          isOn={files.on}
          onChange={(on) => onChange({ ...value, files: { ...files, on } })}
          testId="seq88-files"
        />
        {files.on && (
          <>
            <div className="share-field">
              <Choices
                {...withDataAttributes('files', [
                  { value: 'read_only', label: t('seq88.cs_files_ro') },
                  { value: 'read_write', label: t('seq88.cs_files_rw') },
                ])}
                label={t('seq88.cs_files')}
                value={files.mode}
                onChange={(mode) => onChange({ ...value, files: { ...files, mode } })}
              />
            </div>
            <NamesField
              label={t('seq88.cs_folders')}
              placeholder={t('seq88.cs_folders_ph')}
              hint={folderNotes.filter(Boolean).join(' ')}
              names={files.folders}
              parse={parseFolders}
              onChange={(folders) => onChange({ ...value, files: { ...files, folders } })}
              fieldAttributes={{ 'data-seq88-folders': '' }}
              tagAttributes={{ 'data-seq88-folder-tags': '' }}
            />
          </>
        )}
      </section>
      <section data-seq88-scope="browser">
        <ToggleRow
          label={t('seq88.cs_browser')}
          isOn={browser.on}
          onChange={(on) => onChange({ ...value, browser: { ...browser, on } })}
          testId="seq88-browser"
        />
        {browser.on && (
          <div className="share-field">
            <Choices
              {...withDataAttributes('browser', [
                { value: 'browse', label: t('seq88.cs_browser_browse') },
                { value: 'act', label: t('seq88.cs_browser_act') },
              ])}
              label={t('seq88.cs_browser')}
              value={browser.mode}
              onChange={(mode) => onChange({ ...value, browser: { ...browser, mode } })}
            />
          </div>
        )}
      </section>
      <section data-seq88-scope="apps">
        <ToggleRow
          label={t('seq88.cs_apps')}
          isOn={apps.on}
          onChange={(on) => onChange({ ...value, apps: { ...apps, on } })}
          testId="seq88-apps"
        />
        {apps.on && (
          <NamesField
            label={t('seq88.cs_apps')}
            placeholder={t('seq88.cs_apps_ph')}
            hint={appNotes.filter(Boolean).join(' ')}
            names={apps.allowed}
            parse={parseApps}
            onChange={(allowed) => onChange({ ...value, apps: { ...apps, allowed } })}
            fieldAttributes={{ 'data-seq88-apps': '' }}
            tagAttributes={{ 'data-seq88-app-tags': '' }}
          />
        )}
      </section>
      <section data-seq88-scope="local_ai">
        <ToggleRow
          label={t('seq88.cs_local_ai')}
          isOn={localAi.on}
          onChange={(on) => onChange({ ...value, localAi: { on } })}
          testId="seq88-local-ai"
        />
        {localAi.on && <p className="share-note">{t('seq88.cs_local_ai_note')}</p>}
      </section>
      <section data-seq88-scope="approval">
        <ChoiceRow
          {...withDataAttributes('approval', [
            { value: 'ask', label: t('seq88.cs_approval_ask') },
            { value: 'trusted', label: t('seq88.cs_approval_trusted') },
          ])}
          label={t('seq88.cs_approval')}
          value={approval}
          onChange={(next) => onChange({ ...value, approval: next })}
        />
        <p className="share-note" data-seq88-closed="">
          <Lock aria-hidden="true" />
          {t('seq88.cs_closed')}
        </p>
      </section>
    </SettingsGroup>
  );
}

/**
 * Accepts only keys that start with data-, so no ordinary property can slip in and replace one of
 * the field's own.
 */
type DataAttributes = Record<`data-${string}`, string>;

interface NamesFieldProps {
  label: string;
  placeholder: string;
  hint: string;
  /**
   * The parsed names as the parent holds them. They give the field its first text and are listed
   * as tags below it.
   */
  names: string[];
  /**
   * Runs on each change, so it has to cope with half-typed text such as a trailing comma. Each
   * name should appear once in its result, because the names serve as React keys for the tags.
   */
  parse: (text: string) => string[];
  onChange: (names: string[]) => void;
  /**
   * These go to the text field, while tagAttributes go to the list of tags.
   */
  fieldAttributes: DataAttributes;
  tagAttributes: DataAttributes;
}

/** A text field for several names. The parsed names are shown below it. */
function NamesField({
  names,
  parse,
  onChange,
  fieldAttributes,
  tagAttributes,
  ...field
}: NamesFieldProps) {
  // The typed text is kept apart from the names. If the field showed the joined names instead, a
  // comma or space just typed could vanish as soon as it was parsed. The names set the text only
  // once, so ['a', 'b'] starts as 'a, b', and a later change from outside does not rewrite the
  // field.
  const [text, setText] = useState(names.join(', '));
  return (
    <div className="share-field">
      <TextField
        {...field}
        {...fieldAttributes}
        value={text}
        autoComplete="off"
        spellCheck={false}
        onChange={({ target }) => {
          setText(target.value);
          // The parent gets the parsed names, which return as tags and show the owner how the text
          // was understood.
          onChange(parse(target.value));
        }}
      />
      {names.length > 0 && (
        <ul className="share-tags" {...tagAttributes}>
          {names.map((name) => (
            <li key={name}>{name}</li>
          ))}
        </ul>
      )}
    </div>
  );
}
