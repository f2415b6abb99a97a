/** Shows a notice in place of a destination, page, sheet or dialog that failed, and a spinner while it loads. */
import errorIcon from '@material-design-icons/svg/outlined/error_outline.svg?raw';
import { Component, Suspense, type ReactNode } from 'react';
import { useRoute } from '../../navigation/NavigatorView.tsx';
import { Icon } from '../../widgets/Icon.tsx';
import { XbLoading } from './XbSpinner.tsx';
import css from './XbErrorBoundary.module.css';

interface XbErrorBoundaryProps {
  /** The destination's name. Left out around the whole content of a page, sheet or dialog. */
  label?: string;
  /** Wraps the notice, for content that would have brought its own frame. */
  frame?: ((notice: ReactNode) => ReactNode) | undefined;
  children: ReactNode;
}

/** The root's `onCaughtError` reports the error. */
export class XbErrorBoundary extends Component<XbErrorBoundaryProps, { hasFailed: boolean }> {
  override state = { hasFailed: false };

  static getDerivedStateFromError = () => ({ hasFailed: true });

  override render() {
    const { label, frame, children } = this.props;
    if (!this.state.hasFailed) return <Suspense fallback={<XbLoading />}>{children}</Suspense>;
    const notice = <Notice label={label} />;
    return frame ? frame(notice) : notice;
  }
}

function Notice({ label }: { label: string | undefined }) {
  const route = useRoute();
  const isDialogTitle = !label && route?.options.surface !== 'page';
  return (
    <div className={css.notice} role="alert">
      <Icon svg={errorIcon} size={40} />
      <h2 id={isDialogTitle ? route?.id : undefined}>{label ? `「${label}」出错了` : '页面出错了'}</h2>
      <p>其它功能仍可正常使用</p>
    </div>
  );
}
