/** The QR code to scan with a payment app. */
import { encode } from 'uqr';
import type { Navigator } from '../../../navigation/navigator.ts';
import { useRoute } from '../../../navigation/NavigatorView.tsx';
import { XbButton } from '../../widgets/XbButton.tsx';
import { showXbDialog, XbDialog } from '../../widgets/XbDialog.tsx';
import css from './PaymentQrDialog.module.css';

/** Resolves when the dialog is closed. */
export const showPaymentQrCode = (navigator: Navigator, payload: string) =>
  showXbDialog(navigator, <PaymentQrDialog payload={payload} />);

function PaymentQrDialog({ payload }: { payload: string }) {
  const route = useRoute();
  // With a border of 0, size counts only the modules of the code itself, so the viewBox fits the
  // path exactly. Level L has the least redundancy, which keeps the modules of a long payload
  // larger.
  const { size, data } = encode(payload, { ecc: 'L', border: 0 });
  // Each dark module becomes a closed unit square: column 3 in row 2 gives M3 2h1v1h-1z. Light
  // modules add an empty string.
  const modules = data.flatMap((row, y) => row.map((isDark, x) => (isDark ? `M${x} ${y}h1v1h-1z` : '')));
  return (
    <XbDialog
      title="扫码支付"
      actions={
        <XbButton type="text" isWide onPressed={() => route?.close()}>
          关闭
        </XbButton>
      }
    >
      <svg className={css.code} viewBox={`0 0 ${size} ${size}`} role="img" aria-label="支付二维码">
        <path d={modules.join('')} />
      </svg>
      <p className={css.hint}>请用支付宝 / 微信扫描二维码完成支付</p>
    </XbDialog>
  );
}
