/*
 * Renders a session's links in up to three groups: active ones, open ones that this device's lists
 * lack, and a collapsed group of inactive ones. Everything comes from the session's store, and the
 * copy and revoke buttons act through the session. The first group is always shown, even when
 * empty, because it also carries the sync state and notices. The other two appear only when they
 * have entries.
 */
import { useId } from 'react';
import { formatTime } from '../../i18n/formatTime';
import { useI18n } from '../../i18n/I18nProvider';
import { translate } from '../../i18n/translate';
import { Button } from '../../shell/kit/Button';
import { useStore } from '../../shell/kit/useStore';
import { CopyButton } from './CopyButton';
import { isActiveShare } from './mergeShareLists';
import { brandNames, type CanvasShareRecord, type CanvasShareStatus } from './shareRecords';
import type { ShareSession } from './shareSession';

const formatExpiry = (time: number): string =>
  formatTime(time, { day: '2-digit', month: 'short', hour: '2-digit', minute: '2-digit' });

/** Describes an active link: version, expiry, PIN and branding. */
function describeShare(share: CanvasShareRecord | CanvasShareStatus): string {
  const { expiresAt, hasPin, brandMode } = share;
  // Parts that don't apply become false and are filtered out before joining. A record with version
  // 3, a PIN and no expiry reads "v3 · PIN · " plus the brand name. A missing or unknown brand
  // mode falls back to the default brand.
  return [
    'version' in share && `v${share.version}`,
    expiresAt !== null && translate('до {value0}', { value0: formatExpiry(expiresAt) }),
    hasPin && 'PIN',
    brandNames[brandMode ?? 'tolva'] ?? brandNames.tolva,
  ]
    .filter(Boolean)
    .join(' · ');
}

/** Returns the translation key for the reason why a link is inactive. */
function getInactiveReason({ status, revoked }: CanvasShareRecord): string {
  // The order decides: a link that is missing on the server says so even if it was also revoked.
  if (status === 'missing') return 'нет на сервере';
  // Expiry is the remaining case and is not tested, so this function suits only links already
  // known to be inactive. The `revoked` flag counts even when `status` is absent.
  return status === 'revoked' || revoked ? 'отозвана' : 'срок истёк';
}

/**
 * Shortens the address for display only; copying uses the share itself.
 */
const ShareUrl = ({ url }: { url: string }) => (
  <span className="canvas-seq78__url">{url.replace(/^https?:\/\//, '')}</span>
);

interface ActiveShareProps {
  session: ShareSession;
  /**
   * Unlisted links may be plain status objects without a version, which is why both types are
   * accepted.
   */
  share: CanvasShareRecord | CanvasShareStatus;
}

function ActiveShare({ session, share }: ActiveShareProps) {
  const { t } = useI18n();
  const { id, url } = share;
  // The buttons read the same in every row, so the group is labelled with the full address to tell
  // screen reader users which link they act on.
  return (
    <li className="canvas-seq78__row" data-share-link-seq78={id}>
      <p className="canvas-seq78__link">
        <ShareUrl url={url} />
        <span className="canvas-seq78__muted">{describeShare(share)}</span>
      </p>
      {/* biome-ignore lint/a11y/useSemanticElements: a `fieldset` is for form fields, and this group has none */}
      <span role="group" className="canvas-seq78__row" aria-label={url}>
        <CopyButton session={session} share={share} size="sm" />
        <Button
          className="canvas-seq78__btn is-danger"
          variant="danger"
          size="sm"
          onClick={() => void session.revoke(id)}
          data-share-revoke-seq78={id}
        >
          {t('Отозвать ссылку')}
        </Button>
      </span>
    </li>
  );
}

/**
 * Lists the active and inactive links to this app, and active links that are missing in this
 * device's storage.
 */
export function ShareLists({ session }: { session: ShareSession }) {
  const { t } = useI18n();
  const { shares, unlisted, sync, notice } = useStore(session.view, (state) => state);
  const [activeHeading, unlistedHeading] = [useId(), useId()];
  // Both lists use the same predicate, once negated, so a link lands in one or the other. The
  // arrow functions pass the share alone, without the index that `filter` would add as a second
  // argument.
  const active = shares.filter((share) => isActiveShare(share));
  const inactive = shares.filter((share) => !isActiveShare(share));
  // The status paragraph stays mounted without a notice, because screen readers announce changes
  // reliably only in a live region that already exists. Any sync state besides `ok` adds a line
  // but leaves the lists usable. On inactive rows the status attribute prefers `status` and
  // derives a value from `revoked` only when there is none.
  return (
    <>
      <section className="canvas-seq78__links" aria-labelledby={activeHeading}>
        <h3 id={activeHeading}>
          {t('Активные ссылки')} · {active.length}
        </h3>
        {sync !== 'ok' && (
          <p className="canvas-seq78__muted" data-share-sync-seq78={sync}>
            {sync === 'loading'
              ? t('Сверяю ссылки с сервером…')
              : t('Не удалось сверить ссылки с сервером — показан список с этого устройства.')}
          </p>
        )}
        <p className="canvas-seq78__muted" role="status" data-share-notice-seq78="">
          {notice && t(notice)}
        </p>
        {active.length === 0 && (
          <p className="canvas-seq78__muted">{t('Активных ссылок на этот макет пока нет.')}</p>
        )}
        <ul>
          {active.map((share) => (
            <ActiveShare key={share.id} session={session} share={share} />
          ))}
        </ul>
      </section>
      {unlisted.length > 0 && (
        <section className="canvas-seq78__links" aria-labelledby={unlistedHeading}>
          <h3 id={unlistedHeading}>
            {t('Другие открытые ссылки')} · {unlisted.length}
          </h3>
          <p className="canvas-seq78__muted">
            {t('Они ведут на ваши страницы, но в списках этого устройства их нет.')}
          </p>
          <ul>
            {unlisted.map((share) => (
              <ActiveShare key={share.id} session={session} share={share} />
            ))}
          </ul>
        </section>
      )}
      {inactive.length > 0 && (
        <details className="canvas-seq78__inactive" data-share-inactive-seq78={inactive.length}>
          <summary>
            {t('Неактивные ссылки')} · {inactive.length}
          </summary>
          <ul>
            {inactive.map((share) => (
              <li
                key={share.id}
                className="canvas-seq78__link"
                data-share-link-off-seq78={share.id}
                data-share-status-seq78={share.status ?? (share.revoked ? 'revoked' : 'expired')}
              >
                <ShareUrl url={share.url} />
                <span className="canvas-seq78__muted">
                  v{share.version} · {t(getInactiveReason(share))}
                </span>
              </li>
            ))}
          </ul>
        </details>
      )}
    </>
  );
}
