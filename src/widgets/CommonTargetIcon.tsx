/** Icon of a proxy group, given as a URL or as base64 data. */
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

/** Shows a placeholder icon while the image loads, and when there is no usable image. */
export function CommonTargetIcon({ src, size = 24 }: CommonTargetIconProps) {
  const data = embeddedPicture(src);
  if (data) return <Picture key={data} imageUrl={data} size={size} />;
  return src ? <DownloadedPicture key={src} url={src} size={size} /> : <Icon svg={placeholder} size={size} />;
}

function DownloadedPicture({ url, size }: { url: string; size: number }) {
  const imageUrl = useAtomValue(iconImageProvider(url));
  return <Picture imageUrl={imageUrl} size={size} />;
}

/** Always rendered as an `<img>`, where the scripts of an untrusted SVG do not run. */
function Picture({ imageUrl, size }: { imageUrl: string | null; size: number }) {
  const [broken, setBroken] = useState<string | null>(null);
  if (!imageUrl || imageUrl === broken) return <Icon svg={placeholder} size={size} />;
  return (
    <img
      className={css.picture}
      src={imageUrl}
      alt=""
      style={{ '--size': `${size}px` }}
      onError={() => setBroken(imageUrl)}
    />
  );
}

/** Returns a data URL if `src` contains valid base64, otherwise null. */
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
