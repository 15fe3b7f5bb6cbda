/*
 * Provides the panels that open below an invite, and the HTML snippet for embedding its listing.
 * Topping up, changing the model and revoking hand `runAction` a function that sends the request,
 * a toast text and the invite fields that will change. The request therefore starts only when
 * `runAction` calls that function, and the panels do not handle its result. Embedding sends no
 * request to the sharing API: it builds the snippet locally and copies it.
 */
import { useId } from 'react';
import { writeClipboardText } from '../../content/clipboard';
import { escapeHtml } from '../../content/markdown/copy/escapeHtml';
import { publicOrigin } from '../../engine/client/addresses';
import { SharingApi } from '../../engine/endpoints/sharing';
import { shareableInstances, withoutFreePool } from '../../engine/records/shareableInstances';
import { useI18n } from '../../i18n/I18nProvider';
import { translate } from '../../i18n/translate';
import { Button } from '../../shell/kit/Button';
import { RadioGroup } from '../../shell/kit/RadioGroup';
import { useJustChanged } from '../../shell/kit/useJustChanged';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { formatTokens } from '../limitTexts';
import { showSharingToast } from '../SharingToastHost';
import { budgetUnit, getTokenTopUps, type InviteRow, raiseBudget, topUpKey } from './inviteRows';

export type PanelKind = 'topup' | 'model' | 'embed' | 'revoke';

/** Runs an action on the invite. If it succeeds, shows the toast and what has changed. */
export type RunInviteAction = (
  work: () => Promise<unknown>,
  toast: string,
  changes: Partial<InviteRow>,
) => void;

interface PanelProps {
  invite: InviteRow;
  isBusy: boolean;
  /**
   * Gets the work as a function, not as a started promise, so that the receiver controls when it
   * begins and what follows.
   */
  runAction: RunInviteAction;
  onClose: () => void;
}

/**
 * These components are declared further down. This works because function declarations are
 * hoisted; as `const` arrow functions they would throw here when the module loads.
 */
const panels = { topup: TopUpPanel, model: ModelPanel, embed: EmbedPanel, revoke: RevokePanel };

/** The panel below an invite that one of its buttons has opened. */
export function InvitePanel({ kind, ...props }: PanelProps & { kind: PanelKind }) {
  // Each kind is a different component type, so React mounts a new panel when the kind changes and
  // keeps no state from the previous one.
  const Panel = panels[kind];
  return (
    <div className="access-panel">
      <Panel {...props} />
    </div>
  );
}

/** The amounts that the panel offers, and their texts, by the unit of the limit. */
const topUpOptions = {
  usd: {
    // Dollar amounts are the same for each invite, whereas token amounts are computed from it.
    // Both functions take the invite so that `TopUpPanel` can call them alike. An amount of 10
    // gives '+$10' on the button, where the sign comes from `sign`, and '$10' in the toast, where
    // it is already part of the text.
    amounts: (_: InviteRow) => [5, 10, 25],
    format: String,
    sign: '$',
    title: 'Добавить к бюджету',
    // biome-ignore lint/suspicious/noTemplateCurlyInString: the dollar sign is a part of the text
    done: 'Бюджет пополнен на ${value0}',
    mark: { 'data-r19-topup-panel': '' },
  },
  tokens: {
    amounts: getTokenTopUps,
    format: formatTokens,
    sign: '',
    title: 'Добавить токенов',
    done: 'Лимит увеличен на {value0} токенов',
    mark: {},
  },
};

function TopUpPanel({ invite, isBusy, runAction }: PanelProps) {
  const { t } = useI18n();
  // The button that opens this panel is shown only if the invite has a unit. The fallback covers
  // the null that `budgetUnit` can also return.
  const { amounts, format, sign, title, done, mark } = topUpOptions[budgetUnit(invite) ?? 'usd'];
  return (
    <fieldset {...mark}>
      <legend>{t(title)}</legend>
      {amounts(invite).map((amount) => (
        <Button
          key={amount}
          size="sm"
          disabled={isBusy}
          onClick={() =>
            runAction(
              () => SharingApi.topUp(invite.id, amount, topUpKey(invite, amount)),
              t(done, { value0: format(amount) }),
              raiseBudget(invite, amount),
            )
          }
        >
          +{sign}
          {format(amount)}
        </Button>
      ))}
    </fieldset>
  );
}

function ModelPanel({ invite, isBusy, runAction }: PanelProps) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const labelId = useId();
  const instances = useStore(engine, (state) => state.instances);
  // The free pool is left out of the choices. If nothing remains, a hint to connect a model
  // replaces the list.
  const accounts = withoutFreePool(shareableInstances(instances));
  if (accounts.length === 0) {
    return (
      <p data-r19-model-panel="">{t('Подключите модель в настройках, чтобы выбрать её здесь.')}</p>
    );
  }
  return (
    <>
      <p id={labelId}>{t('Модель для получателей')}</p>
      <RadioGroup
        name="r19-model"
        labelledBy={labelId}
        options={accounts.map(({ instanceId, displayName }) => ({
          id: instanceId,
          label: displayName,
        }))}
        value={invite.accountId ?? undefined}
        disabled={isBusy}
        onChoose={(id) =>
          runAction(() => SharingApi.swapModel(invite.id, id), t('Модель изменена'), {
            accountId: id,
          })
        }
        dataAttributes={{ 'data-r19-model-panel': '' }}
      />
    </>
  );
}

/**
 * The snippet links to the showcase listing, so without a slug there is no address to build and
 * the panel explains how to get one.
 */
function EmbedPanel({ invite: { slug, creatorId } }: PanelProps) {
  const { t } = useI18n();
  if (!slug) {
    return (
      <p data-r19-embed="">
        {t(
          'Код для сайта появится, когда бот будет опубликован на Витрине (Публичная аренда → Дополнительно).',
        )}
      </p>
    );
  }
  const snippet = embedSnippet(slug, creatorId);
  // A falsy result from the clipboard is not treated as an error: the toast asks the owner to copy
  // by hand, which works because the snippet is displayed in the panel.
  const copy = async () =>
    showSharingToast(
      t((await writeClipboardText(snippet)) ? 'Код скопирован' : 'Скопируйте код вручную'),
    );
  return (
    <div data-r19-embed="">
      <code data-r19-embed-code="">{snippet}</code>
      <Button size="sm" onClick={copy}>
        {t('Копировать')}
      </Button>
    </div>
  );
}

/**
 * The last step before revoking. The confirm button is disabled while an action runs, but
 * cancelling stays possible, as it only closes the panel. `role="alert"` lets screen readers
 * announce the question when it appears.
 */
function RevokePanel({ invite, isBusy, runAction, onClose }: PanelProps) {
  const { t } = useI18n();
  const isNew = useJustChanged(true, false);
  return (
    <div role="alert" data-r19-confirm-revoke="" data-new={isNew}>
      <p>
        {t(
          'Отозвать доступ? У получателей останется история, но писать боту они больше не смогут.',
        )}
      </p>
      <Button
        size="sm"
        variant="danger"
        disabled={isBusy}
        data-r19-revoke-confirm=""
        onClick={() =>
          runAction(() => SharingApi.inviteAction(invite.id, 'revoke'), t('r20a.revoked_toast'), {
            status: 'revoked',
          })
        }
      >
        {t('Отозвать')}
      </Button>
      <Button size="sm" onClick={onClose}>
        {t('Отмена')}
      </Button>
    </div>
  );
}

/** Returns the HTML of a link to a showcase listing, for the owner's website. */
export function embedSnippet(slug: string, creatorId: string | null): string {
  // Two layers of escaping are needed, in this order. URL encoding keeps each value in its place:
  // a slash in the slug becomes %2F and stays in one path segment, and an ampersand in the creator
  // id becomes %26 and cannot start another parameter. HTML escaping then protects the attribute
  // and the link text. Without a creator id, the `ref` parameter is left out.
  const encode = encodeURIComponent;
  const address = `${publicOrigin()}/bots/${encode(slug)}${creatorId ? `?ref=${encode(creatorId)}` : ''}`;
  const text = escapeHtml(translate('Попробовать в Tolva →'));
  return `<a href="${escapeHtml(address)}" target="_blank" rel="noopener">${text}</a>`;
}
