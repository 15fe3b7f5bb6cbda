import { useI18n } from '../../i18n/I18nProvider';
import { ChangingWord } from './ChangingWord';

interface CopyWordProps {
  children: string;
  isCopied: boolean;
}

/** What a button says that copies, and for a moment has copied. */
export function CopyWord({ children, isCopied }: CopyWordProps) {
  const { t } = useI18n();
  const done = t('Скопировано');
  return <ChangingWord words={[children, done]}>{isCopied ? done : children}</ChangingWord>;
}
