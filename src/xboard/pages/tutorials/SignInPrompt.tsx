/** What both tutorial pages show to a user who is not signed in. */
import lockIcon from '@material-design-icons/svg/outlined/lock.svg?raw';
import { XbEmptyState } from '../../widgets/XbEmptyState.tsx';

export function SignInPrompt({ title = '请先登录' }: { title?: string }) {
  return <XbEmptyState icon={lockIcon} title={title} message="登录后查看使用教程。" />;
}
