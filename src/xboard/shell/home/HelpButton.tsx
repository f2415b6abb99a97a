/** Opens the explanation of the proxy modes, or of the ways to take traffic over. */
import helpIcon from '@material-design-icons/svg/round/help_outline.svg?raw';
import { useNavigator } from '../../../navigation/NavigatorView.tsx';
import { Icon } from '../../../widgets/Icon.tsx';
import { showXbSheet } from '../../widgets/XbSheet.tsx';
import css from './HelpButton.module.css';

/**
 * The keys form the type of topic. HelpSheet has texts under the same keys, so a new topic needs
 * an entry in both files.
 */
const titles = { mode: '代理模式说明', takeover: '网络接管方式说明' };

export function HelpButton({ topic }: { topic: keyof typeof titles }) {
  const navigator = useNavigator();
  const title = titles[topic];
  // Runs when the sheet is opened, so the long texts are not loaded with the home page. The title
  // is passed along, which keeps the button's label and the sheet's heading the same.
  const load = async () => {
    const { HelpSheet } = await import('./HelpSheet.tsx');
    return <HelpSheet topic={topic} title={title} />;
  };
  return (
    <button
      type="button"
      className={css.help}
      aria-label={title}
      title={title}
      onClick={() => void showXbSheet(navigator, load)}
    >
      <Icon svg={helpIcon} size={16} />
    </button>
  );
}
