/*
 * Coordinates the vault page: it loads the listing through the workspace store, holds the filter
 * and search, and passes both down to the list. Two flows run beside each other. The target state
 * opens the editor, which reports through the shared saving action, and the deletion reducer
 * drives the confirmation card until confirmDeletion calls the store. Messages about a finished
 * save or deletion are shown here, because the form or card that caused them is gone by then.
 */
import { ChevronDown, Plus } from 'lucide-react';
import { useEffect, useReducer, useRef, useState } from 'react';
import { engineErrorText } from '../../engine/errorTexts';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { Pill } from '../../shell/kit/Pill';
import { SearchField } from '../../shell/kit/SearchField';
import { Segmented } from '../../shell/kit/Segmented';
import { Spinner } from '../../shell/kit/Spinner';
import { UnavailableState } from '../../shell/kit/UnavailableState';
import { useAction } from '../../shell/kit/useAction';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { VaultEditor, type VaultTarget } from './VaultEditor';
import { VaultList } from './VaultList';
import {
  canConfirmVaultDelete,
  VAULT_DELETE_IDLE,
  type VaultFilter,
  vaultDeleteReducer,
} from './vaultRules';
import '../layout/settings.css';
import './vault.css';

/** Manages the keys and logins that bots may use. Their values can be replaced but never shown. */
export function VaultSettings() {
  const { t } = useI18n();
  const { workspaceStore } = useWorkspace();
  const listing = useStore(workspaceStore, (state) => state.vault);
  // Takes precedence over the listing when drawing, so a load error replaces the rows with a retry
  // view. With neither an error nor a listing, the spinner is shown.
  const loadError = useStore(workspaceStore, (state) => state.vaultError);
  const [filter, setFilter] = useState<VaultFilter>('all');
  const [search, setSearch] = useState('');
  // Null means no editor, a target without a record means adding, and one with a record means
  // replacing. The editor's key is built from kind and record id, so switching from secret to
  // login mounts a new form and drops what was typed.
  const [target, setTarget] = useState<VaultTarget | null>(null);
  const [deletion, dispatch] = useReducer(vaultDeleteReducer, VAULT_DELETE_IDLE);
  const [deleted, setDeleted] = useState<string | null>(null);
  const saving = useAction();
  const addButton = useRef<HTMLButtonElement>(null);
  // Moves the keyboard focus to the Add button when the element that had the focus was removed.
  const focusAddButton = () => addButton.current?.focus({ preventScroll: true });

  // The void operator makes the effect return undefined; React would otherwise receive the result
  // of loadVault as if it were a cleanup function.
  useEffect(() => void workspaceStore.loadVault(), [workspaceStore]);

  const edit = (next: VaultTarget | null) => {
    // Clears the error or success message of the previous save, which would otherwise appear
    // beside the newly opened form.
    saving.clear();
    setTarget(next);
  };
  const confirmDeletion = async () => {
    // Lets a first attempt and a retry after an error pass, and stops while a deletion is running.
    // The idle check adds no case at run time, but it tells TypeScript that kind and id exist.
    if (!canConfirmVaultDelete(deletion) || deletion.step === 'idle') return;
    const { kind, id } = deletion;
    // Moves the card to the busy step before the request, which disables its buttons and makes the
    // reducer ignore taps and cancels until 'done' or 'fail' arrives.
    dispatch({ type: 'confirm' });
    setDeleted(null);
    try {
      // Only the method name is chosen here. Calling it as workspaceStore[remove](id) keeps the
      // store as its receiver, which a detached function would lose.
      const remove = kind === 'secret' ? 'deleteVaultSecret' : 'deleteVaultLogin';
      const { keysOff } = await workspaceStore[remove](id);
      // Must come before the message below, so the card closes together with the success text. The
      // focus goes to the Add button because the card that held it disappears.
      dispatch({ type: 'done' });
      focusAddButton();
      if (target?.record?.id === id) edit(null);
      setDeleted(
        keysOff.length > 0
          ? t('Удалено из Vault. MCP-серверы без ключа: {value0}.', {
              value0: keysOff.join(', '),
            })
          : t('Удалено из Vault.'),
      );
    } catch (error) {
      // The reducer keeps the kind and id along with the message, so the card stays on the same
      // row and its confirm button works as a retry.
      dispatch({ type: 'fail', message: engineErrorText(error) });
    }
  };

  // The const assertion keeps the values as literals, so they fit VaultFilter instead of widening
  // to string.
  const filters = [
    { value: 'all', label: t('Все') },
    { value: 'logins', label: t('Входы') },
    { value: 'secrets', label: t('Ключи и секреты') },
  ] as const;
  // Drives both the Add button, which closes the form on a second press, and the switch between
  // the two kinds. The switch is hidden during a replacement, since an existing record keeps its
  // kind.
  const isAdding = target !== null && !target.record;
  return (
    <div className="vault-r13">
      <header className="settings-card__head">
        <span className="eyebrow">{t('Защищённое хранение')}</span>
        <h3>{t('Сейф ключей')}</h3>
      </header>
      <div className="settings-card__actions">
        <Segmented label={t('Сейф ключей')} options={filters} value={filter} onChange={setFilter} />
        <SearchField
          label={t('Поиск в сейфе')}
          placeholder={t('Поиск в сейфе…')}
          value={search}
          onChange={setSearch}
        />
        <Button
          ref={addButton}
          variant="primary"
          aria-expanded={isAdding}
          onClick={() => edit(isAdding ? null : { kind: 'secret' })}
        >
          <Plus size={15} aria-hidden />
          {t('Добавить')}
          <ChevronDown size={14} aria-hidden />
        </Button>
      </div>
      {isAdding && (
        <Segmented
          label={t('Новая запись в сейфе')}
          options={[
            { value: 'secret', label: t('Ключ или секрет') },
            { value: 'login', label: t('Вход') },
          ]}
          value={target.kind}
          onChange={(kind) => edit({ kind })}
        />
      )}
      {target && (
        <VaultEditor
          key={`${target.kind}:${target.record?.id ?? ''}`}
          target={target}
          saving={saving}
          onClose={() => {
            // Does not go through edit, because that would clear the saving action and remove the
            // success message just as the form closes.
            setTarget(null);
            focusAddButton();
          }}
        />
      )}
      <section className="settings-card">
        {loadError ? (
          <UnavailableState description={loadError} onRetry={() => workspaceStore.loadVault()} />
        ) : listing ? (
          <VaultList
            listing={listing}
            filter={filter}
            search={search}
            deletion={deletion}
            dispatch={dispatch}
            onReplace={edit}
            onDelete={confirmDeletion}
          />
        ) : (
          <Spinner label={t('Загружаем список сейфа')} />
        )}
        {deleted && <p role="status">{deleted}</p>}
      </section>
      {saving.done && <p role="status">{saving.done}</p>}
      {listing && (
        <section className="settings-card">
          <header className="settings-card__head">
            <span className="eyebrow">{t('Менеджеры паролей')}</span>
            <h3>{t('Источники секретов')}</h3>
          </header>
          <div className="settings-card__actions">
            {listing.managers.map(({ id, connected }) => (
              <Pill key={id} tone={connected ? 'success' : 'muted'}>
                {id === 'onePassword' ? '1Password' : id} ·{' '}
                {connected ? t('подключён') : t('не подключён')}
              </Pill>
            ))}
          </div>
        </section>
      )}
    </div>
  );
}
