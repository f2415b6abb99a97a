/** The five steps by which commission is earned. */
import giftIcon from '@material-design-icons/svg/round/card_giftcard.svg?raw';
import downloadIcon from '@material-design-icons/svg/round/download.svg?raw';
import registerIcon from '@material-design-icons/svg/round/person_add.svg?raw';
import shareIcon from '@material-design-icons/svg/round/share.svg?raw';
import cartIcon from '@material-design-icons/svg/round/shopping_cart.svg?raw';
import { Icon } from '../../../widgets/Icon.tsx';
import { XbCard, XbGroupLabel } from '../../widgets/XbCard.tsx';
import css from './CommissionFlow.module.css';

/**
 * The array order is the order of the steps, and the ordered list below conveys it. Captions also
 * serve as React keys and must stay distinct.
 */
const steps = [
  { icon: shareIcon, caption: '分享' },
  { icon: downloadIcon, caption: '下载' },
  { icon: registerIcon, caption: '注册' },
  { icon: cartIcon, caption: '购买' },
  { icon: giftIcon, caption: '返佣' },
];

/**
 * Takes no data and looks the same for everyone. The summary retells the friend's three steps in
 * bold, so a change to the captions for download, registration or purchase should be made there
 * too. It names no rate, only a certain share of the order.
 */
export function CommissionFlow() {
  return (
    <section>
      <XbGroupLabel text="返佣流程" />
      <XbCard>
        <ol className={css.steps}>
          {steps.map(({ icon, caption }) => (
            <li key={caption}>
              <span className={css.circle}>
                <Icon svg={icon} size={18} />
              </span>
              {caption}
            </li>
          ))}
        </ol>
        <p className={css.summary}>
          好友通过你的链接<b>下载</b>客户端、<b>注册</b>时填写你的邀请码并成功<b>购买</b>
          套餐后，你将获得订单金额一定比例的返佣。
        </p>
      </XbCard>
    </section>
  );
}
