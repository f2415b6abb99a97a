import type { Navigator } from '../../../navigation/navigator.ts';
import { showXbSheet } from '../../widgets/XbSheet.tsx';

/** Opens the sign-in form, which is loaded on first use. */
export function openLogin(navigator: Navigator): void {
  void showXbSheet(navigator, () => import('./LoginSheet.tsx').then(({ LoginSheet }) => <LoginSheet />));
}
