/** Frame for a sheet's content: a header with a close or back button, adapted to the type of sheet. */
import closeIcon from '@material-design-icons/svg/filled/close.svg?raw';
import { useState, type ReactNode, type UIEvent } from 'react';
import { useAppLocalizations } from '../../l10n/localizations.ts';
import { useRoute } from '../../navigation/NavigatorView.tsx';
import { IconButton } from '../control/Button.tsx';
import { AppBar, BackButton } from './AppBar.tsx';
import { CommonScaffold } from './CommonScaffold.tsx';
import { useSheet } from './sheets.tsx';
import { useDragToClose } from './drag-to-close.ts';
import css from './AdaptiveSheetScaffold.module.css';

interface AdaptiveSheetScaffoldProps {
  title: string;
  actions?: ReactNode;
  /** Replaces the default back action. */
  onBack?: () => void;
  /** In a bottom sheet, lets the content scroll under the header. Pad its top by `useSheet().contentOffset`. */
  overlayHeader?: boolean;
  children: ReactNode;
}

/**
 * The same bar goes into either frame. Only the bottom sheet gets its own frame with a draggable
 * header. For the other types, passing `appBar` to `CommonScaffold` takes the place of its default
 * app bar and search bar.
 */
export function AdaptiveSheetScaffold(props: AdaptiveSheetScaffoldProps) {
  const { overlayHeader = false, children } = props;
  const { type } = useSheet();
  const bar = <Bar {...props} />;
  return type === 'bottomSheet' ? (
    <BottomSheet bar={bar} overlayHeader={overlayHeader}>
      {children}
    </BottomSheet>
  ) : (
    <CommonScaffold appBar={bar}>{children}</CommonScaffold>
  );
}

function Bar({ title, actions, onBack }: AdaptiveSheetScaffoldProps) {
  const texts = useAppLocalizations();
  const { close } = useSheet();
  // Without a route the optional chain gives undefined, so the bar is treated as the sheet's first
  // level and offers closing instead of going back.
  const isDeeper = useRoute()?.options.surface === 'page';
  const closeButton = <IconButton icon={closeIcon} label={texts.close} onPressed={() => close()} />;
  // Deeper pages get a back button. On the first level the close button moves to the left if there
  // are actions, since these take the right side. Otherwise this is null, not undefined, because
  // `AppBar` would fill undefined with its own back button.
  const leading = isDeeper ? <BackButton onPressed={onBack} /> : actions ? closeButton : null;
  return (
    <AppBar isCentered title={title} leading={leading} actions={actions ?? (!isDeeper && closeButton)} />
  );
}

interface BottomSheetProps {
  bar: ReactNode;
  overlayHeader: boolean;
  children: ReactNode;
}

function BottomSheet({ bar, overlayHeader, children }: BottomSheetProps) {
  const [isScrolled, setIsScrolled] = useState(false);
  const { leave } = useSheet();
  const drag = useDragToClose(leave);
  // Scroll events do not bubble, so the handler is attached for the capture phase and `target` is
  // whichever element inside the body scrolled. An offset of 6 still counts as unscrolled, 7 as
  // scrolled.
  const follow = ({ target }: UIEvent) => setIsScrolled((target as Element).scrollTop > 6);
  return (
    <div
      className={css.sheet}
      data-overlay={overlayHeader || undefined}
      data-scrolled={isScrolled || undefined}
    >
      <div className={css.header} {...drag}>
        {bar}
      </div>
      <div className={css.body} onScrollCapture={overlayHeader ? follow : undefined}>
        {children}
      </div>
    </div>
  );
}
