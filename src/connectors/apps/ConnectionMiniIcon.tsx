/*
 * Picks a small decorative icon for a service by looking for known words in its id, and falls back
 * to a plug.
 */
import {
  Calendar,
  createLucideIcon,
  FolderOpen,
  type LucideIcon,
  Mail,
  MessageCircle,
  Plug,
} from 'lucide-react';
import './ConnectionMiniIcon.css';

/** Drawn here, because the icon library no longer includes brand icons. */
const Github = createLucideIcon('github', [
  [
    'path',
    {
      d: 'M15 22v-4a4.8 4.8 0 0 0-1-3.5c3 0 6-2 6-5.5.08-1.25-.27-2.48-1-3.5.28-1.15.28-2.35 0-3.5 0 0-1 0-3 1.5-2.64-.5-5.36-.5-8 0C6 2 5 2 5 2c-.3 1.15-.3 2.35 0 3.5A5.403 5.403 0 0 0 4 9c0 3.5 3 5.5 6 5.5-.39.49-.68 1.05-.85 1.65-.17.6-.22 1.23-.15 1.85v4',
      key: 'cat',
    },
  ],
  ['path', { d: 'M9 18c-4.51 2-5-2-7-2', key: 'tail' }],
]);

/**
 * The first match wins, so the order matters: an id with both `mail` and `calendar` gets the mail
 * icon.
 */
const icons: [words: RegExp, Icon: LucideIcon][] = [
  [/mail|outlook/, Mail],
  [/calendar/, Calendar],
  [/drive|dropbox|files/, FolderOpen],
  [/github/, Github],
  [/telegram|slack|chat/, MessageCircle],
];

interface ConnectionMiniIconProps {
  /** The id of the service. Words in it select the icon. */
  id: string;
  size?: number;
}

export function ConnectionMiniIcon({ id, size = 18 }: ConnectionMiniIconProps) {
  // The patterns are lower case, hence the lowered id. With no match, `find` gives undefined, the
  // empty array stands in and `Plug` fills the missing element.
  const [, Icon = Plug] = icons.find(([words]) => words.test(id.toLowerCase())) ?? [];
  return (
    <span className="connection-mini-icon" aria-hidden="true">
      <Icon size={size} />
    </span>
  );
}
