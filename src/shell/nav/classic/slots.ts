/*
 * Lists the places in the classic interface that other areas can fill, with the props each
 * component receives. Slots is derived from SlotProps, so a new entry there does not compile until
 * the slots object has the same key.
 */
import type { ComponentType, LazyExoticComponent } from 'react';
import type { EngineState } from '../../engineState/types';
import type { SettingsStore } from '../../stores/types';

interface SlotProps {
  ArchivedBotsList: { engine: EngineState; variant: 'classic' };
  ConnectionMiniIcon: { id: string; size?: number };
  ProfileMenu: {
    engine: EngineState;
    wave: SettingsStore;
    onOpenSettings: (tab?: string) => void;
    onOpenProfile?: (view: string) => void;
  };
  HaveCodeButton: { className?: string; onBeforeOpen?: () => void };
}

/**
 * A filled slot holds a lazy component, which needs a Suspense boundary above it; null means there
 * is nothing to render.
 */
type Slots = {
  [Name in keyof SlotProps]: LazyExoticComponent<ComponentType<SlotProps[Name]>> | null;
};

/** What other areas show in the classic interface alone; the rest stands in `../sidebar/slots`. */
export const slots: Slots = {
  ArchivedBotsList: null,
  ConnectionMiniIcon: null,
  ProfileMenu: null,
  HaveCodeButton: null,
};
