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
import { useLinkForOthers } from './linkForOthers';
import './ShareActions.css';

interface ShareActionsProps {
  url: string | null | undefined;
  code?: string;
  botName?: string;
  /** Of a room, which is no bot. */
  roomName?: string;
  compact?: boolean;
  testId?: string;
}

/** Apps and browsers tell a change of mind in different ways. */
function isCancelled(error: unknown): boolean {
  const { name, message = '' } = error as Partial<Error>;
  return name === 'AbortError' || /cancel/i.test(message);
}

/** The ways to hand on the link of an invite. */
export function ShareActions({ url, ...rest }: ShareActionsProps) {
  return url ? <WaysToShare url={url} {...rest} /> : null;
}

function WaysToShare({
  url: made,
  code,
  botName,
  roomName,
  compact,
  testId = '',
}: ShareActionsProps & { url: string }) {
  const { t } = useI18n();
  const [hasNative] = useState(canNativeShare);
  const [isRefused, setRefused] = useState(false);
  const url = useLinkForOthers(made);
  const name = roomName ?? botName;
  const text = roomName ? roomShareText(roomName, code) : inviteShareText(botName, code);

  const copy = async () => setRefused(!(await copyLink(url)));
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
      {/* Elsewhere the link itself stands above. */}
      {compact && isRefused && <LinkField url={url} />}
      {/* Where many links stand together, it is said once above them. */}
      {!compact && <LinkAudience url={made} />}
    </div>
  );
}
