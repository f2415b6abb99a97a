import { XbCenterToast } from './XbCenterToast.tsx';

/** Puts the text on the clipboard and shows the confirmation, or says that copying failed. */
export function copyText(text: string, confirmation: string, show = XbCenterToast.showBrief): void {
  navigator.clipboard.writeText(text).then(
    () => show(confirmation),
    () => show('复制失败'),
  );
}
