/** The line in use; a tap shows it in the nodes tab. */
import lanIcon from '@material-design-icons/svg/outlined/lan.svg?raw';
import chevronIcon from '@material-design-icons/svg/round/chevron_right.svg?raw';
import { useAtomValue } from 'jotai';
import { Icon } from '../../../widgets/Icon.tsx';
import { diskFullText } from '../../subscription/disk-space.ts';
import { isDiskFullProvider } from '../../subscription/sync.ts';
import { XbNodesAdapter, type XbLine } from '../nodes/node-groups.ts';
import { splitFlag } from './card-texts.ts';
import css from './cards.module.css';

interface XbLineCardProps {
  /** A bare row, for use inside another card. */
  isEmbedded?: boolean;
  /**
   * Receives null when no line is selected, so the handler must cope with opening the nodes tab
   * without a target.
   */
  onOpenNodes: (line: XbLine | null) => void;
}

/**
 * The whole row is one button, and it hands over the line that was current at the last render.
 */
export function XbLineCard({ isEmbedded, onOpenNodes }: XbLineCardProps) {
  const line = useAtomValue(XbNodesAdapter.currentLine);
  const title = line?.node ?? '未选择线路';
  // Shown only when there is no line; otherwise the subtitle names the group. A full disk takes
  // precedence over the promise of an automatic choice.
  const hint = useAtomValue(isDiskFullProvider) ? diskFullText : '连接后自动优选';
  // Embedded, '🇯🇵 Tokyo 01' puts the flag in the square and leaves 'Tokyo 01' as the title. The
  // standalone card has no square, so it shows the unsplit title and the flag is not lost.
  const { flag, name } = splitFlag(title);
  return (
    <button
      type="button"
      className={css.row}
      data-card={!isEmbedded || undefined}
      onClick={() => onOpenNodes(line)}
    >
      {isEmbedded && <span className={css.square}>{flag ?? <Icon svg={lanIcon} />}</span>}
      <span className={css.texts}>
        <span className={css.title}>{isEmbedded ? name : title}</span>
        <span className={css.subtitle}>{line ? `当前分组：${line.group}` : hint}</span>
      </span>
      <span className={css.trailing}>
        <Icon svg={chevronIcon} />
      </span>
    </button>
  );
}
