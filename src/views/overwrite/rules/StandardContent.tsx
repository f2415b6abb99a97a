/** The rules added to one profile, and the switches for the global ones. */
import { useAtomValue, useSetAtom } from 'jotai';
import { useAppLocalizations } from '../../../l10n/localizations.ts';
import type { Rule } from '../../../models/rule.ts';
import { useShow } from '../../../navigation/NavigatorView.tsx';
import {
  globalRulesProvider,
  ProfileAddedRules,
  profileAddedRulesProvider,
  ProfileDisabledRuleIds,
  profileDisabledRuleIdsProvider,
} from '../../../providers/database/rules.ts';
import { InfoHeader } from '../../../widgets/card/InfoHeader.tsx';
import { useDialogs } from '../../../widgets/dialog/dialogs.tsx';
import { MoreActionButton } from '../../../widgets/list/CommonSelectedListItem.tsx';
import { ReorderList } from '../../../widgets/list/ReorderList.tsx';
import { ListView } from '../../../widgets/list/Section.tsx';
import { useSelection } from '../../../widgets/list/selection.tsx';
import { CommonScaffold } from '../../../widgets/page/CommonScaffold.tsx';
import { NullStatus } from '../../../widgets/status/NullStatus.tsx';
import { useProfileId } from '../ProfileIdProvider.tsx';
import { AddOrEditRuleDialog } from './AddOrEditRuleDialog.tsx';
import { RuleStatusItem } from './RuleItem.tsx';
import { RuleList, RuleListActions } from './RuleList.tsx';
import css from './StandardContent.module.css';

/**
 * Keeps no copy of the rules: they are read from the profile's atom, and adding, editing, deleting
 * and moving go through setter atoms that take the profile id first. The selection is the only
 * state held here, shared by the header buttons and the list rows.
 */
export function StandardContent() {
  const texts = useAppLocalizations();
  const profileId = useProfileId();
  const show = useShow();
  const dialogs = useDialogs();
  // The atom can be without a value, and the list and the selection then work on an empty array.
  const rules = useAtomValue(profileAddedRulesProvider(profileId)) ?? [];
  const putRule = useSetAtom(ProfileAddedRules.putRule);
  const deleteRules = useSetAtom(ProfileAddedRules.deleteRules);
  // `RuleList` has already turned the drop position into a "before this index" position. Dragging
  // row 0 to row 2 of three rules arrives as from 0, to 3, so `to` can equal the number of rules.
  const reorder = useSetAtom(ProfileAddedRules.reorder);
  const selection = useSelection(rules.map(({ id }) => id));
  // One dialog serves both cases: the add button calls this without a rule, a row passes its own.
  const edit = async (rule?: Rule) => {
    const edited = await dialogs.show<Rule>(<AddOrEditRuleDialog rule={rule} />);
    // A dialog closed without a result stores nothing.
    if (edited) void putRule(profileId, edited);
  };
  // `allowMatchTarget` is not used by `RuleList` itself, which spreads it into each `RuleItem`
  // with its other remaining props.
  return (
    <section className={css.content}>
      <InfoHeader
        info={{ label: texts.addedRules }}
        actions={
          <RuleListActions
            selection={selection}
            onAdd={() => void edit()}
            onDelete={(ids) => void deleteRules(profileId, ids)}
          />
        }
      />
      <RuleList
        allowMatchTarget
        rules={rules}
        selection={selection}
        onEdit={(rule) => void edit(rule)}
        onReorder={(from, to) => void reorder(profileId, from, to)}
      />
      <div className={css.more}>
        <MoreActionButton
          label={texts.controlGlobalAddedRules}
          onPressed={() =>
            void show({ surface: 'page', content: <EditGlobalAddedRules profileId={profileId} /> })
          }
        />
      </div>
    </section>
  );
}

/** Disables individual global rules for one profile. */
function EditGlobalAddedRules({ profileId }: { profileId: bigint }) {
  const texts = useAppLocalizations();
  // While this is undefined, `rules?.length === 0` is false, so an empty list is shown; the
  // "nothing here" picture is kept for a list known to have no rules.
  const rules = useAtomValue(globalRulesProvider);
  // What is stored is the exceptions: a global rule whose id is not in this set counts as enabled,
  // so a newly added one starts enabled for the profile.
  const disabled = new Set(useAtomValue(profileDisabledRuleIdsProvider(profileId)));
  const enableRule = useSetAtom(ProfileDisabledRuleIds.enableRule);
  const disableRule = useSetAtom(ProfileDisabledRuleIds.disableRule);
  return (
    <CommonScaffold title={texts.editGlobalRules}>
      {rules?.length === 0 ? (
        <NullStatus label={texts.nullTip(texts.rule)} picture="rule" />
      ) : (
        <ListView>
          <div className={css.list}>
            <ReorderList items={rules ?? []} keyOf={({ id }) => id}>
              {(rule) => (
                <RuleStatusItem
                  rule={rule}
                  isEnabled={!disabled.has(rule.id)}
                  onChanged={(isEnabled) => void (isEnabled ? enableRule : disableRule)(profileId, rule.id)}
                />
              )}
            </ReorderList>
          </div>
        </ListView>
      )}
    </CommonScaffold>
  );
}
