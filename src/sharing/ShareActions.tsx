import { Copy, Send, Share2 } from 'lucide-react';
import { useState } from 'react';
import { useI18n } from '../i18n/I18nProvider';
import { Button } from '../shell/kit/Button';
import { LinkField } from '../shell/kit/LinkField';
import { copyLink } from './copyLink';
import {
  canNativeShare,
  inviteShareText,
  nativeShare,
  roomShareText,
  telegramShareUrl,
} from './inviteMessage';
import { LinkAudience } from './LinkAudience';
import { useShareableLink } from './shareableLink';
import './ShareActions.css';

interface ShareActionsProps {
  url: string | null | undefined;
  code?: string;
  botName?: string;
  /** Set if the link invites to a room, not to a bot. */
  roomName?: string;
  compact?: boolean;
  testId?: string;
}

/**
 * Whether the user has closed the share sheet without sending the link. Browsers and the phone
 * app report this in different ways.
 */
function isCancelled(error: unknown): boolean {
  const { name, message = '' } = error as Partial<Error>;
  return name === 'AbortError' || /cancel/i.test(message);
}

/** The buttons that copy or send an invite link. */
export function ShareActions({ url, ...rest }: ShareActionsProps) {
  return url ? <ShareButtons url={url} {...rest} /> : null;
}

function ShareButtons({
  url: originalUrl,
  code,
  botName,
  roomName,
  compact,
  testId = '',
}: ShareActionsProps & { url: string }) {
  const { t } = useI18n();
  const [hasNative] = useState(canNativeShare);
  const [hasCopyFailed, setHasCopyFailed] = useState(false);
  const url = useShareableLink(originalUrl);
  const name = roomName ?? botName;
  const text = roomName ? roomShareText(roomName, code) : inviteShareText(botName, code);

  const copy = async () => setHasCopyFailed(!(await copyLink(url)));
  const share = async () => {
    const title = name ? `${name} · Tolva` : 'Tolva';
    const shareInApp = nativeShare();
    try {
      if (shareInApp) await shareInApp({ title, text, url, dialogTitle: title });
      else await navigator.share({ title, text, url });
    } catch (error) {
      if (!isCancelled(error)) await copy();
    }
  };
  return (
    <div
      className="share-actions"
      data-compact={compact || undefined}
      data-r19j-share-actions={testId}
    >
      <Button size="sm" data-r19j-copy="" onClick={copy}>
        <Copy size={16} aria-hidden="true" />
        {t('Копировать')}
      </Button>
      {hasNative && (
        <Button size="sm" data-r19j-native-share="" onClick={share}>
          <Share2 size={16} aria-hidden="true" />
          {t('Поделиться… · r19j')}
        </Button>
      )}
      <a
        className="button button--secondary button--sm"
        href={telegramShareUrl(url, text)}
        target="_blank"
        rel="noopener noreferrer"
        data-r19j-telegram=""
      >
        <Send size={16} aria-hidden="true" />
        {t('Telegram')}
      </a>
      {/* The compact layout does not show the link. If it cannot be copied automatically, it appears here, so that the user can copy it by hand. */}
      {compact && hasCopyFailed && <LinkField url={url} />}
      {/* The compact layout is used in lists of links, which show this notice only once, above all links. */}
      {!compact && <LinkAudience url={originalUrl} />}
    </div>
  );
}
