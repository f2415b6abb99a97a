/** Icon of a proxy group, given as an address or as base64 text. */
import placeholder from '@material-design-icons/svg/filled/language.svg?raw';
import { useAtomValue } from 'jotai';
import { useState } from 'react';
import { iconImageProvider } from '../providers/icon-image.ts';
import { Icon } from './Icon.tsx';
import css from './CommonTargetIcon.module.css';

interface CommonTargetIconProps {
  src: string;
  /** In pixels. */
  size?: number;
}

/** Shows a general icon until the picture is there, and when there is none. */
export function CommonTargetIcon({ src, size = 24 }: CommonTargetIconProps) {
  const data = embeddedPicture(src);
  if (data) return <Picture key={data} address={data} size={size} />;
  return src ? <DownloadedPicture key={src} url={src} size={size} /> : <Icon svg={placeholder} size={size} />;
}

function DownloadedPicture({ url, size }: { url: string; size: number }) {
  const address = useAtomValue(iconImageProvider(url));
  return <Picture address={address} size={size} />;
}

/** Only as an `<img>`: there the scripts of a stranger's SVG do not run. */
function Picture({ address, size }: { address: string | null; size: number }) {
  const [broken, setBroken] = useState<string | null>(null);
  if (!address || address === broken) return <Icon svg={placeholder} size={size} />;
  return (
    <img
      className={css.picture}
      src={address}
      alt=""
      style={{ '--size': `${size}px` }}
      onError={() => setBroken(address)}
    />
  );
}

/** A text with valid base64 holds the picture itself. */
function embeddedPicture(src: string): string | null {
  const data = /base64,(.+)/.exec(src)?.[1];
  if (!data) return null;
  try {
    atob(data);
    return `data:image/png;base64,${data}`;
  } catch {
    return null;
  }
}
