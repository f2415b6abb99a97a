/** The proxy groups of one profile, for reordering and editing. */
import handleIcon from '@material-design-icons/svg/filled/drag_handle.svg?raw';
import { useAtomValue, useSetAtom } from 'jotai';
import { overwriteActionProvider } from '../../../actions/profiles/overwrite-action.ts';
import { useAppLocalizations } from '../../../l10n/localizations.ts';
import { ProxyGroup } from '../../../models/proxy-group.ts';
import { ProxyGroups, proxyGroupsProvider } from '../../../providers/database/proxy-groups.ts';
import { customOverwriteGroupIsValidProvider } from '../../../providers/overwrite.ts';
import { InfoMessageButton } from '../../../widgets/card/InfoHeader.tsx';
import { CommonTargetIcon } from '../../../widgets/CommonTargetIcon.tsx';
import { Button } from '../../../widgets/control/Button.tsx';
import { Icon } from '../../../widgets/Icon.tsx';
import { DecorationListItem } from '../../../widgets/list/DecorationListItem.tsx';
import { ReorderList } from '../../../widgets/list/ReorderList.tsx';
import { ListView } from '../../../widgets/list/Section.tsx';
import { CommonScaffold } from '../../../widgets/page/CommonScaffold.tsx';
import { NullStatus } from '../../../widgets/status/NullStatus.tsx';
import { TooltipText } from '../../../widgets/TooltipText.tsx';
import { useShowEditSheet } from '../EditSheet.tsx';
import { ProxyGroupEditor } from './ProxyGroupEditor.tsx';
import css from './CustomProxyGroupsView.module.css';

/**
 * The starting point for each press of Add. The name is left empty, and the editor refuses to save
 * it that way.
 */
const newGroup = ProxyGroup({ id: -1n, name: '', type: 'Selector' });

/**
 * Adding and editing take the same path: `edit` opens the sheet with either the blank group or the
 * one from the pressed row, and the result comes back through `store`.
 */
export function CustomProxyGroupsView({ profileId }: { profileId: bigint }) {
  const texts = useAppLocalizations();
  const groups = useAtomValue(proxyGroupsProvider(profileId));
  const reorder = useSetAtom(ProxyGroups.reorder);
  const action = useAtomValue(overwriteActionProvider);
  const showEditSheet = useShowEditSheet(profileId);
  const edit = (group: ProxyGroup) =>
    showEditSheet({
      item: group,
      editor: <ProxyGroupEditor />,
      height: 65,
      // Receives the edited group, not the `group` that the sheet was opened with, and passes it
      // on together with the profile it belongs to.
      store: (edited) => action.saveProxyGroup(profileId, edited),
    });
  // The empty message needs a list that is known to be empty. While `groups` is still undefined an
  // empty list is rendered instead, so the message does not flash during loading. As for moves,
  // dragging the first of three rows to the end arrives as from 0, to 2 and is stored as target 3;
  // dragging the last to the front arrives as from 2, to 0 and stays 0.
  return (
    <CommonScaffold
      title={texts.proxyGroup}
      actions={
        <Button type="filled" isCompact onPressed={() => edit(newGroup)}>
          {texts.add}
        </Button>
      }
    >
      {groups?.length === 0 ? (
        <NullStatus label={texts.proxyGroupEmpty} />
      ) : (
        <ListView>
          <div className={css.list}>
            <ReorderList
              items={groups ?? []}
              keyOf={({ id }) => id}
              // The store expects the target index from before the group is removed from its old position.
              onMoved={(from, to) => void reorder(profileId, from, to > from ? to + 1 : to)}
            >
              {(group) => <GroupRow profileId={profileId} group={group} onPressed={() => edit(group)} />}
            </ReorderList>
          </div>
        </ListView>
      )}
    </CommonScaffold>
  );
}

interface GroupRowProps {
  profileId: bigint;
  group: ProxyGroup;
  onPressed: () => void;
}

/**
 * An invalid group remains listed and can still be opened, so that it can be corrected. It is
 * marked and gets an extra button that explains the problem. A group without an icon passes an
 * empty `src`.
 */
function GroupRow({ profileId, group, onPressed }: GroupRowProps) {
  const texts = useAppLocalizations();
  // Validity is asked for per profile and group, so each row subscribes to its own result.
  const isValid = useAtomValue(customOverwriteGroupIsValidProvider([profileId, group]));
  return (
    <DecorationListItem
      isInvalid={!isValid}
      leading={<CommonTargetIcon src={group.icon ?? ''} size={32} />}
      title={<TooltipText>{group.name}</TooltipText>}
      subtitle={group.type}
      trailing={
        <>
          {!isValid && <InfoMessageButton message={texts.proxyGroupDetectedAbnormal} />}
          <Icon svg={handleIcon} />
        </>
      }
      onPressed={onPressed}
    />
  );
}
