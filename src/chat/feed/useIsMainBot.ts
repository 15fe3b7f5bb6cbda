import { useStore } from '../../shell/kit/useStore';
import { useChat } from '../ChatParts';

export const useIsMainBot = (): boolean =>
  useStore(useChat().engine, ({ selectedBot }) =>
    Boolean(selectedBot?.chiefOfStaff || selectedBot?.isDefault),
  );
