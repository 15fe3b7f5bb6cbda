import { useI18n } from '../../i18n/I18nProvider';
import { StableLabel } from './StableLabel';

interface CopyLabelProps {
  children: string;
  isCopied: boolean;
}

/** The label of a copy button, which confirms for a moment that the text was copied. */
export function CopyLabel({ children, isCopied }: CopyLabelProps) {
  const { t } = useI18n();
  const done = t('Скопировано');
  return <StableLabel labels={[children, done]}>{isCopied ? done : children}</StableLabel>;
}
