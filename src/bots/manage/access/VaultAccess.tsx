/*
 * Shows which vault items a bot may use and lets the user change this for all items at once or one
 * by one. The item names come from the workspace store, and the mode is derived from them on each
 * render instead of being stored. Changes go to access.changeVault as a function that returns the
 * new bots for an item; progress, errors and the success text come back through the same access
 * object.
 */
import { useEffect, useId, useState } from 'react';
import { useI18n } from '../../../i18n/I18nProvider';
import { Button } from '../../../shell/kit/Button';
import { RadioGroup } from '../../../shell/kit/RadioGroup';
import { Spinner } from '../../../shell/kit/Spinner';
import { useStore } from '../../../shell/kit/useStore';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import type { BotAccess } from './useBotAccess';
import { useIsLent } from './useIsLent';
import {
  getVaultMode,
  listVaultItems,
  type VaultItem,
  vaultBotsWith,
  vaultBotsWithout,
  vaultItemCoversBot,
  vaultItemKey,
} from './vaultItems';

interface VaultAccessProps {
  botId: string;
  access: BotAccess;
}

/** Selects the keys and logins that a bot may use. Their values are never loaded here. */
export function VaultAccess({ botId, access }: VaultAccessProps) {
  const { t } = useI18n();
  const { engine, workspaceStore } = useWorkspace();
  const vault = useStore(workspaceStore, (state) => state.vault);
  const loadError = useStore(workspaceStore, (state) => state.vaultError);
  // Custom cannot be derived for a bot that has no items yet, since its mode is none. This flag
  // keeps the list open until the user selects another mode.
  const [isChoosing, setIsChoosing] = useState(false);
  const labelId = useId();
  const { isAdmin, running, vaultError, done } = access;
  const isLent = useIsLent(botId);
  // A bot that belongs to another user cannot use the vault items that are shared with all bots
  // of the workspace.
  const isOpen = ({ bots }: VaultItem) => !(isLent && bots === 'all');
  // The message about an empty vault depends on this full list, not on items. A lent bot to which
  // every item is closed would otherwise be told that the vault is empty.
  const all = vault ? listVaultItems(vault) : [];
  const items = all.filter(isOpen);
  // The mode stays undefined until the vault is loaded, so no option is preselected by mistake.
  const found = vault ? getVaultMode(items, botId) : undefined;
  // A lent bot has no option for all items, so a result of 'all' would leave the radio group
  // without a selection.
  const mode = isLent && found === 'all' ? 'custom' : found;

  // The result arrives through the store, which fills vault or vaultError, so the promise itself
  // is not needed.
  useEffect(() => {
    void workspaceStore.loadVault();
  }, [workspaceStore]);

  // An item for all bots has no list from which one could be removed, so the other bots are
  // needed: 'all' with the own bots 'a' and 'b' becomes ['b'] without 'a'. The bots are read when
  // the change is made, not when the panel renders.
  const without = (item: VaultItem) => vaultBotsWithout(item, botId, engine.get().bots);

  // Only none and all change the vault. Custom just opens the list, where each checkbox saves on
  // its own.
  const chooseMode = (wanted: string) => {
    setIsChoosing(wanted === 'custom');
    if (wanted === 'none') {
      const success = t('Доступ бота к сейфу выключен; все записи сохранены');
      void access.changeVault(wanted, without, success);
    } else if (wanted === 'all') {
      const success = t('Бот может пользоваться всеми записями сейфа');
      void access.changeVault(wanted, (item) => vaultBotsWith(item, botId), success);
    }
  };

  const chooseItem = (chosen: string, isAllowed: boolean) =>
    access.changeVault(
      chosen,
      (item) => {
        // The function is asked about other items too and returns their bots unchanged, so only
        // the chosen item is updated. Ticking an item with ['b'] for bot 'a' gives ['b', 'a'].
        if (vaultItemKey(item) !== chosen) return item.bots;
        return isAllowed ? vaultBotsWith(item, botId) : without(item);
      },
      isAllowed ? t('Доступ к записи включён') : t('Доступ к записи выключен; она сохранена'),
    );

  // In admin mode the options are disabled and the checkboxes hidden, because single items make no
  // difference then. While something is being saved, all checkboxes are disabled, and the spinner
  // appears at the item whose key follows 'vault:' in running. An error takes the place of the
  // success text.
  return (
    <section className="surface-section surface-section--vault">
      <header>
        <h3>{t('Vault и секреты')}</h3>
        <small>{t('только названия, без значений')}</small>
      </header>
      <p>
        {t(
          'Выберите, какими сохранёнными ключами и логинами может пользоваться этот бот. Сами секреты сюда не загружаются.',
        )}
      </p>
      {isLent && (
        <p>
          {t(
            'Этот бот вам дан на время. Записи для всех ботов ему закрыты: если понадобится, он спросит в чате.',
          )}
        </p>
      )}
      <span id={labelId} className="visually-hidden">
        {t('Доступ бота к сейфу ключей')}
      </span>
      <RadioGroup
        name="vault"
        labelledBy={labelId}
        isList
        options={[
          { id: 'none', label: t('mv4.none') },
          { id: 'custom', label: t('Выборочно (отдельные ключи)') },
          ...(isLent ? [] : [{ id: 'all', label: t('Все записи сейфа') }]),
        ]}
        value={isChoosing ? 'custom' : mode}
        saving={running}
        disabled={isAdmin}
        onChoose={chooseMode}
      />
      {loadError ? (
        <p role="alert">
          {loadError}
          <Button size="sm" onClick={() => workspaceStore.loadVault()}>
            {t('Проверить снова')}
          </Button>
        </p>
      ) : (
        !vault && <Spinner label={t('Загружаем названия записей сейфа')} />
      )}
      {vault && all.length === 0 && (
        <p>{t('Сейф пуст. Добавьте записи в настройках: «Сейф ключей».')}</p>
      )}
      {isAdmin && !isLent && <p>{t('В режиме Admin доступны все записи сейфа')}</p>}
      {!isAdmin && items.length > 0 && (isChoosing || mode === 'custom') && (
        <ul className="bot-vault-items">
          {items.map((item) => (
            <li key={vaultItemKey(item)}>
              <label>
                <input
                  type="checkbox"
                  checked={vaultItemCoversBot(item, botId)}
                  disabled={running !== null}
                  onChange={({ target }) => chooseItem(vaultItemKey(item), target.checked)}
                />
                <span>{item.name}</span>
                <small>{item.kind === 'secret' ? t('Ключ') : t('Доступ к сайту')}</small>
                {running === `vault:${vaultItemKey(item)}` && <Spinner />}
              </label>
            </li>
          ))}
        </ul>
      )}
      {vaultError ? (
        <p className="surface-save-result is-error" role="alert">
          {vaultError}
        </p>
      ) : (
        done && (
          <p className="surface-save-result" role="status">
            {done}
          </p>
        )
      )}
    </section>
  );
}
