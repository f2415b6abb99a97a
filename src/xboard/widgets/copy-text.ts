import { XbCenterToast } from './XbCenterToast.tsx';

/** Puts the text on the clipboard and shows the confirmation, or says that copying failed. */
export function copyText(text: string, confirmation: string): void {
  navigator.clipboard.writeText(text).then(
    () => XbCenterToast.showBrief(confirmation),
    () => XbCenterToast.showBrief('复制失败'),
  );
}
