/** A row of the account tab that opens a page. */
import chevronIcon from '@material-design-icons/svg/filled/chevron_right.svg?raw';
import type { ReactNode } from 'react';
import { useNavigator } from '../../../navigation/NavigatorView.tsx';
import { Icon } from '../../../widgets/Icon.tsx';
import type { XbContent } from '../../widgets/open-route.tsx';
import { pushXbPage } from '../../widgets/XbBrandScaffold.tsx';
import { XbListRow } from '../../widgets/XbListCard.tsx';
import css from './PageRow.module.css';

/**
 * A page is required even for a locked row, which does not open it.
 */
interface PageRowProps {
  icon: string;
  title: string;
  page: XbContent;
  /** Shown before the chevron. */
  note?: ReactNode;
  isLocked?: boolean;
  isLarge: boolean;
}

/**
 * What remains in row, the icon, title and size, goes on to XbListRow unchanged.
 */
export function PageRow({ page, note, isLocked, ...row }: PageRowProps) {
  const navigator = useNavigator();
  // Without onPressed the row is no button. The note is ignored as well.
  if (isLocked) return <XbListRow {...row} trailing="登录后可见" />;
  // A note fills the trailing slot, so the chevron has to be added by hand. Without one, trailing
  // stays undefined.
  const trailing = note && (
    <>
      <span className={css.note}>{note}</span>
      <Icon svg={chevronIcon} size={20} />
    </>
  );
  return <XbListRow {...row} trailing={trailing} onPressed={() => void pushXbPage(navigator, page)} />;
}
