import type { ImgHTMLAttributes, Ref } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { useStore } from '../../shell/kit/useStore';
import type { BrowserStream } from './useBrowserStream';
import './LivePicture.css';

interface LivePictureProps extends ImgHTMLAttributes<HTMLImageElement> {
  stream: BrowserStream;
  ref?: Ref<HTMLImageElement>;
}

/**
 * The live picture of the bot's browser. It is a separate component, so that a new frame renders
 * nothing else.
 */
export function LivePicture({ stream, ...rest }: LivePictureProps) {
  const { t } = useI18n();
  const frame = useStore(stream.state, (state) => state.frame);
  return (
    <img {...rest} src={frame ?? undefined} alt={t('Экран браузера бота')} draggable={false} />
  );
}
