/*
 * Renders an anchor that gets download attributes only if its address ends in .pkg or .dmg.
 */
import type { ComponentProps } from 'react';

interface BridgeLinkProps extends ComponentProps<'a'> {
  href: string;
  variant?: 'primary' | 'secondary' | 'quiet';
}

const classNames = {
  primary: 'button button--primary button--sm',
  secondary: 'button button--secondary button--sm',
  quiet: 'bridge-link',
};

/** A link that opens the bridge app or downloads its installer. */
export function BridgeLink({ href, variant = 'secondary', ...rest }: BridgeLinkProps) {
  const [, extension] = /\.(pkg|dmg)$/i.exec(href) ?? [];
  const download = extension && {
    download: `Tolva-Bridge-macOS.${extension.toLowerCase()}`,
    rel: 'noopener noreferrer',
  };
  // Later props win, so a className passed by the caller is replaced by the one of the variant.
  return <a {...rest} {...download} href={href} className={classNames[variant]} />;
}
