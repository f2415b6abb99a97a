/** Edits or deletes one proxy group. */
import checkIcon from '@material-design-icons/svg/outlined/check_circle.svg?raw';
import { useAtomValue, useSetAtom } from 'jotai';
import type { ReactNode } from 'react';
import { useAppLocalizations } from '../../../l10n/localizations.ts';
import type { ProxyGroup } from '../../../models/proxy-group.ts';
import { GroupType } from '../../../models/proxies.ts';
import { showMessage } from '../../../navigation/messages.ts';
import { ProxyGroups } from '../../../providers/database/proxy-groups.ts';
import { useSignalColor } from '../../../theme/signal-color.ts';
import { useDialogs } from '../../../widgets/dialog/dialogs.tsx';
import { Icon } from '../../../widgets/Icon.tsx';
import { InfoSection } from '../../../widgets/list/Section.tsx';
import { useSheet } from '../../../widgets/page/sheets.tsx';
import { ChoiceRow, NumberRow, SwitchRow, TextRow } from '../EditorRows.tsx';
import { EditScaffold, useEditSheet, useShowPage, useSubmit } from '../EditSheet.tsx';
import { useProfileId } from '../ProfileIdProvider.tsx';
import { EditProxiesView, EditProxyProvidersView } from './GroupMembers.tsx';
import { IconEditView } from './IconEditView.tsx';
import { memberKinds, type MemberKind } from './member-kinds.ts';
import css from './ProxyGroupEditor.module.css';

/**
 * Every row reads the draft group from `useEditSheet` and writes to it through `change`, so the
 * rows take no group props. Nothing here stores the draft; `EditScaffold` frames the rows. The
 * delete path is separate: it works on the stored group and closes the sheet itself.
 */
export function ProxyGroupEditor() {
  const texts = useAppLocalizations();
  const profileId = useProfileId();
  const { close } = useSheet();
  const { item: group, original } = useEditSheet<ProxyGroup>();
  const deleteGroups = useSetAtom(ProxyGroups.deleteGroups);
  // An id of -1n marks a group that has not been stored yet. It selects the "add" title and leaves
  // out the delete button, as there is nothing to delete.
  const isNew = group.id === -1n;
  // The sheet closes only if the deletion reports 'written'. With another result it stays open and
  // the draft is kept.
  const remove = async () => {
    if (!(await showMessage(texts.confirmDeleteProxyGroup))) return;
    // Use the stored name; the draft's may have been edited.
    if ((await deleteGroups(profileId, original.name)) === 'written') close();
  };
  return (
    <EditScaffold
      title={isNew ? texts.addProxyGroup : texts.editProxyGroup}
      onDelete={isNew ? undefined : () => void remove()}
    >
      <InfoSection title={texts.general}>
        <NameRow />
        <TypeRow />
        <IconRow />
        <Flag label={texts.hideFromList} field="hidden" />
        <Flag label={texts.disableUDP} field="disableUDP" />
      </InfoSection>
      <InfoSection title={texts.proxies}>
        <MembersRow kind={memberKinds.proxies} page={<EditProxiesView />} />
        <MembersRow kind={memberKinds.providers} page={<EditProxyProvidersView />} />
        <OptionalText label={texts.proxyFilter} field="filter" />
        <OptionalText label={texts.excludeProxyFilter} field="excludeFilter" />
        <OptionalText label={texts.excludeType} field="excludeType" />
        <OptionalText label={texts.expectedStatus} field="expectedStatus" />
      </InfoSection>
      <InfoSection title={texts.other}>
        <OptionalText label={texts.testUrl} field="url" inputMode="url" />
        <OptionalNumber label={texts.maxFailedTimes} field="maxFailedTimes" />
        <Flag label={texts.testWhenUsed} field="lazy" />
        <OptionalNumber label={texts.testInterval} field="interval" />
      </InfoSection>
    </EditScaffold>
  );
}

function NameRow() {
  const texts = useAppLocalizations();
  const submit = useSubmit();
  const { item: group, change } = useEditSheet<ProxyGroup>();
  return (
    <TextRow
      label={texts.name}
      hint={texts.inputProxyGroupName}
      value={group.name}
      onChanged={(name) => change(() => ({ name }))}
      onSubmitted={submit}
    />
  );
}

function TypeRow() {
  const texts = useAppLocalizations();
  const { choose } = useDialogs();
  const { item: group, change } = useEditSheet<ProxyGroup>();
  // `choose` gives an object that holds the picked value, or something falsy if nothing was
  // picked. In the second case the draft keeps its type.
  const chooseType = async () => {
    const options = { title: texts.proxyType, options: GroupType.names, value: group.type, textOf: String };
    const choice = await choose(options);
    if (choice) change(() => ({ type: choice.value }));
  };
  return <ChoiceRow label={texts.proxyType} value={group.type} onPressed={() => void chooseType()} />;
}

function IconRow() {
  const texts = useAppLocalizations();
  const showPage = useShowPage();
  const { item: group, change } = useEditSheet<ProxyGroup>();
  const edit = async () => {
    const icon = await showPage<string>(<IconEditView icon={group.icon ?? ''} />, 50);
    // The test is against undefined, not for truthiness, so an empty text returned by the page is
    // also stored and can clear the icon. Undefined means that the page closed without a result.
    if (icon !== undefined) change(() => ({ icon }));
  };
  // `||` instead of `??` makes an empty icon text show the "optional" label, just as null does.
  return <ChoiceRow label={texts.icon} value={group.icon || texts.optional} onPressed={() => void edit()} />;
}

/**
 * The names of the group fields whose type fits `T | null`. The mapped type turns each field into
 * its own name or into `never`, and indexing it with `keyof ProxyGroup` joins the results into a
 * union, where `never` vanishes. With `T` as boolean, a `boolean | null` field is kept and a
 * `string | null` field drops out.
 */
type FieldOf<T> = {
  [Name in keyof ProxyGroup]: ProxyGroup[Name] extends T | null ? Name : never;
}[keyof ProxyGroup];

/**
 * A null field is shown as off, so it looks the same as false until the switch is used, which
 * stores a real boolean. The computed key in `change` is too loose for the compiler to match the
 * value with the field, so `FieldOf<boolean>` is what keeps this row off fields of other types.
 */
function Flag({ label, field }: { label: string; field: FieldOf<boolean> }) {
  const { item: group, change } = useEditSheet<ProxyGroup>();
  return (
    <SwitchRow
      label={label}
      value={group[field] ?? false}
      onChanged={(value) => change(() => ({ [field]: value }))}
    />
  );
}

interface OptionalTextProps {
  label: string;
  /**
   * Spelled out, because `FieldOf<string>` would also admit fields such as `name`, which has a row
   * of its own and is not optional.
   */
  field: 'filter' | 'excludeFilter' | 'excludeType' | 'expectedStatus' | 'url';
  inputMode?: 'url';
}

/**
 * Null is shown as an empty input with the "optional" hint. After an edit the field holds text, so
 * clearing the input stores an empty string and does not bring back null.
 */
function OptionalText({ field, ...row }: OptionalTextProps) {
  const { optional } = useAppLocalizations();
  const { item: group, change } = useEditSheet<ProxyGroup>();
  return (
    <TextRow
      {...row}
      hint={optional}
      value={group[field] ?? ''}
      onChanged={(text) => change(() => ({ [field]: text }))}
    />
  );
}

/**
 * Unlike the text rows, this one passes the field on without a fallback, so `NumberRow` receives a
 * missing number as it is and decides what to report for an emptied input.
 */
function OptionalNumber({ label, field }: { label: string; field: 'maxFailedTimes' | 'interval' }) {
  const { optional } = useAppLocalizations();
  const { item: group, change } = useEditSheet<ProxyGroup>();
  return (
    <NumberRow
      label={label}
      hint={optional}
      value={group[field]}
      onChanged={(value) => change(() => ({ [field]: value }))}
    />
  );
}

/**
 * One shared array, so that a group without a list yields the same reference on each render. It is
 * passed on to `kind.areValid`.
 */
const noNames: readonly string[] = [];

/** Opens the members of one kind, and shows their count or a validation error. */
function MembersRow({ kind, page }: { kind: MemberKind; page: ReactNode }) {
  const texts = useAppLocalizations();
  const own = kind.textsOf(texts);
  const showPage = useShowPage();
  const { item: group } = useEditSheet<ProxyGroup>();
  const names = group[kind.list] ?? noNames;
  // Validity depends on the profile as well as on the names, so the row is also updated when a
  // listed name becomes unknown or known again in the profile.
  const areValid = useAtomValue(kind.areValid([useProfileId(), names]));
  // The "all" flag wins over the list: with three names and the flag off the row shows 3, with the
  // flag on it shows the mark. If the names are not valid, `value` becomes false and the problem
  // text is shown instead of either.
  const summary = group[kind.includesAll] ? <AllMark /> : <span className={css.count}>{names.length}</span>;
  return (
    <ChoiceRow
      label={own.select}
      value={areValid && summary}
      problem={areValid ? undefined : own.abnormal}
      onPressed={() => void showPage(page, 85)}
    />
  );
}

/**
 * A component of its own because it calls a hook: `MembersRow` needs the mark only in some
 * renders, and a hook must not be called conditionally there.
 */
function AllMark() {
  return (
    <span className={css.all} style={{ color: useSignalColor('green') }}>
      <Icon svg={checkIcon} size={28} />
    </span>
  );
}
