/** The icon of an installed app. Blank while it loads, and for an unknown app. */
import { useEffect, useState } from 'react';
import { app } from '../native/app.ts';

interface PackageIconProps {
  packageName: string;
  /** In pixels. */
  size: number;
}

export function PackageIcon({ packageName, size }: PackageIconProps) {
  const [icon, setIcon] = useState<{ packageName: string; url: string | null }>();
  useEffect(() => {
    let isWanted = true;
    void app.getPackageIcon(packageName).then(
      (url) => isWanted && setIcon({ packageName, url }),
      () => {},
    );
    return () => void (isWanted = false);
  }, [packageName]);
  const url = icon?.packageName === packageName ? icon.url : null;
  return url ? (
    <img src={url} width={size} height={size} alt="" />
  ) : (
    <span style={{ display: 'inline-block', width: size, height: size }} />
  );
}
