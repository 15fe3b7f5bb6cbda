/*
 * Shows a status note when the selected model lacks tools, and nothing otherwise.
 */
import type { ProviderInstance } from '../../engine/records/providerTypes';
import type { ModelSelection } from '../../engine/records/types';
import { useI18n } from '../../i18n/I18nProvider';
import { lacksTools } from '../instances';
import './ChooserStep.css';

/**
 * Both are undefined while the open account is not the one in use.
 */
interface NoToolsNoteProps {
  instance: ProviderInstance | undefined;
  selection: ModelSelection | undefined;
}

/** Warns that the selected model cannot use tools. */
export function NoToolsNote({ instance, selection }: NoToolsNoteProps) {
  const { t } = useI18n();
  // Without a selection there is no model to judge, so the instance is not looked at.
  if (!selection || !lacksTools(instance, selection.model)) return null;
  return (
    <p className="model-step__note" role="status">
      {t('Эта модель только отвечает: напоминания, страницы и файлы ей недоступны.')}
    </p>
  );
}
