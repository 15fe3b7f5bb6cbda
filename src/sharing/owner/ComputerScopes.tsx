import { Lock } from 'lucide-react';
import { useState } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { SettingsGroup } from '../../shell/kit/SettingsGroup';
import { TextField } from '../../shell/kit/TextField';
import type { ComputerScopeChoice } from '../presets';
import { ChoiceRow, Choices, ToggleRow } from './controls';
import { parseScopeList } from './parseScopeList';
import { MOST_APPS, MOST_FOLDERS } from './shareRequest';

/** The names by which others find a choice and its options. */
const markChoice = <const T extends string>(
  name: string,
  options: { value: T; label: string }[],
) => ({
  className: 'r19-seg r19-seg--small seq88-seg',
  marks: { 'data-seq88-seg': name },
  options: options.map((option) => ({
    ...option,
    marks: { 'data-seq88-opt': `${name}:${option.value}` },
  })),
});

interface ComputerScopesEditorProps {
  value: ComputerScopeChoice;
  onChange: (value: ComputerScopeChoice) => void;
}

/** What the bot of a guest may do on the owner's computer. */
export function ComputerScopesEditor({ value, onChange }: ComputerScopesEditorProps) {
  const { t } = useI18n();
  const { files, browser, apps, localAi, approval } = value;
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
                {...markChoice('files', [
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
              hint={files.folders.length === 0 && t('seq88.cs_folders_all')}
              names={files.folders}
              most={MOST_FOLDERS}
              onChange={(folders) => onChange({ ...value, files: { ...files, folders } })}
              fieldMarks={{ 'data-seq88-folders': '' }}
              tagMarks={{ 'data-seq88-folder-tags': '' }}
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
              {...markChoice('browser', [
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
            hint={t('seq88.cs_apps_note')}
            names={apps.allowed}
            most={MOST_APPS}
            onChange={(allowed) => onChange({ ...value, apps: { ...apps, allowed } })}
            fieldMarks={{ 'data-seq88-apps': '' }}
            tagMarks={{ 'data-seq88-app-tags': '' }}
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
          {...markChoice('approval', [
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

type Marks = Record<`data-${string}`, string>;

interface NamesFieldProps {
  label: string;
  placeholder: string;
  hint: string | false;
  names: string[];
  most: number;
  onChange: (names: string[]) => void;
  fieldMarks: Marks;
  tagMarks: Marks;
}

/** Names between commas, as they are typed, and below what is understood. */
function NamesField({ names, most, onChange, fieldMarks, tagMarks, ...field }: NamesFieldProps) {
  const [text, setText] = useState(names.join(', '));
  return (
    <div className="share-field">
      <TextField
        {...field}
        {...fieldMarks}
        value={text}
        autoComplete="off"
        spellCheck={false}
        onChange={({ target }) => {
          setText(target.value);
          onChange(parseScopeList(target.value, most));
        }}
      />
      {names.length > 0 && (
        <ul className="share-tags" {...tagMarks}>
          {names.map((name) => (
            <li key={name}>{name}</li>
          ))}
        </ul>
      )}
    </div>
  );
}
