export interface SendState {
  hasContent: boolean;
  /** New messages wait on this device until the engine is reachable. */
  isOffline: boolean;
  isUploading: boolean;
  hasNoModel: boolean;
  isStarterBlocked: boolean;
}

export const isSendAllowed = (state: SendState): boolean =>
  state.hasContent &&
  (state.isOffline || !(state.isUploading || state.hasNoModel || state.isStarterBlocked));

interface HintState extends Omit<SendState, 'hasContent'> {
  worksUntilDone: boolean;
  isBusy: boolean;
}

/** Returns the text key of the hint beside the controls. The most important reason wins. */
export function getComposerHint(state: HintState): string | null {
  if (state.hasNoModel) return 'Подключите модель, чтобы отправить сообщение';
  if (state.isStarterBlocked) return 'Starter исчерпан — выберите вариант выше';
  if (state.worksUntilDone) {
    return 'К следующему сообщению добавится просьба работать до результата';
  }
  if (state.isOffline) return 'Нет сети — сообщение встанет в очередь';
  if (state.isUploading) return 'Загружаем файлы…';
  if (state.isBusy) return '{value0} работает · новые сообщения встанут в очередь';
  return null;
}
