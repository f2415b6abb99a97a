/** Pages for reordering, removing and adding the members of a group, both proxies and providers. */
import addIcon from '@material-design-icons/svg/filled/add.svg?raw';
import handleIcon from '@material-design-icons/svg/filled/drag_handle.svg?raw';
import removeIcon from '@material-design-icons/svg/filled/remove.svg?raw';
import infoIcon from '@material-design-icons/svg/outlined/info.svg?raw';
import { useAtomValue } from 'jotai';
import { useAppLocalizations } from '../../../l10n/localizations.ts';
import type { ProxyGroup } from '../../../models/proxy-group.ts';
import { showMessage } from '../../../navigation/messages.ts';
import { customOverwriteDateProvider } from '../../../providers/overwrite.ts';
import { CommonCard } from '../../../widgets/card/CommonCard.tsx';
import { InfoHeader, InfoMessageButton } from '../../../widgets/card/InfoHeader.tsx';
import { Button, IconButton } from '../../../widgets/control/Button.tsx';
import { Switch } from '../../../widgets/control/Switch.tsx';
import { Icon } from '../../../widgets/Icon.tsx';
import { DecorationListItem } from '../../../widgets/list/DecorationListItem.tsx';
import { ExternalDismissible } from '../../../widgets/list/ExternalDismissible.tsx';
import { ListItem } from '../../../widgets/list/ListItem.tsx';
import { ReorderList } from '../../../widgets/list/ReorderList.tsx';
import { AdaptiveSheetScaffold } from '../../../widgets/page/AdaptiveSheetScaffold.tsx';
import { NullStatus } from '../../../widgets/status/NullStatus.tsx';
import { TooltipText } from '../../../widgets/TooltipText.tsx';
import { ChoicePage } from '../ChoicePage.tsx';
import { useEditSheet, useShowPage } from '../EditSheet.tsx';
import { useProfileConfig, useProfileId } from '../ProfileIdProvider.tsx';
import { SheetBody } from '../SheetBody.tsx';
import { memberKinds, type MemberKind } from './member-kinds.ts';
import { useMarks } from './use-marks.ts';
import css from './GroupMembers.module.css';

/**
 * Both pages are the same component. The `MemberKind` supplies what differs: the group fields to
 * use, the texts, the validity check and the candidates.
 */
export const EditProxiesView = () => <EditMembers kind={memberKinds.proxies} />;
export const EditProxyProvidersView = () => <EditMembers kind={memberKinds.providers} />;

/** Debounce delays in milliseconds. `remove` lets the row finish sliding out before it leaves the list. */
const quietTime = { remove: 850, add: 350 };

/**
 * Reads and changes the group held by the edit sheet, not the stored one. `list` is the name of
 * the group field that holds this kind's members; a null or missing field counts as an empty list.
 */
function useMembers({ list }: MemberKind) {
  const { item: group, change } = useEditSheet<ProxyGroup>();
  return {
    group,
    change,
    names: group[list] ?? [],
    // `update` gets the names as they are when the change is applied, not `names` from the last
    // render. Marked rows are handed over after a delay, and the list may have been reordered or
    // extended by then. Only this kind's field is returned, so the rest of the group is left
    // alone.
    changeNames: (update: (names: readonly string[]) => readonly string[]) =>
      change((now) => ({ [list]: update(now[list] ?? []) })),
  };
}

/**
 * Removal has two stages. `mark` makes the row slide out and excludes it from reordering, and the
 * name leaves the group only when `useMarks` hands over what it has collected.
 */
function EditMembers({ kind }: { kind: MemberKind }) {
  const texts = useAppLocalizations();
  const own = kind.textsOf(texts);
  const showPage = useShowPage();
  const { names, changeNames } = useMembers(kind);
  const { marked, mark } = useMarks(quietTime.remove, (removed) => {
    // Removes by name because positions noted when the button was pressed may be out of date. A
    // name that is listed twice loses both entries.
    const gone = new Set(removed);
    changeNames((now) => now.filter((name) => !gone.has(name)));
  });
  // `to` counts positions after the row has been taken out, so no correction is needed here.
  // Moving 0 to 1 in Gone, North, DIRECT first leaves North, DIRECT and then gives North, Gone,
  // DIRECT. `toSpliced` copies, so `now[from]` still reads the untouched list.
  const move = (from: number, to: number) =>
    changeNames((now) => now.toSpliced(from, 1).toSpliced(to, 0, now[from]!));
  // `names` still contains rows that are sliding out, so the empty message replaces the list only
  // after the last removal has been applied.
  return (
    <AdaptiveSheetScaffold title={texts.editProxy} overlayHeader>
      <SheetBody>
        <div className={css.includeAll}>
          <IncludeAll kind={kind} />
        </div>
        <InfoHeader
          info={{ label: own.members }}
          actions={
            <Button type="tonal" isCompact onPressed={() => void showPage(<AddMembers kind={kind} />, 80)}>
              {texts.add}
            </Button>
          }
        />
        {names.length === 0 ? (
          <NullStatus label={own.empty} />
        ) : (
          <ReorderList items={names} keyOf={String} excluded={marked} onMoved={move}>
            {(name) => (
              <ExternalDismissible isDismissed={marked.has(name)}>
                <MemberRow kind={kind} name={name} onRemoved={() => mark(name)} />
              </ExternalDismissible>
            )}
          </ReorderList>
        )}
      </SheetBody>
    </AdaptiveSheetScaffold>
  );
}

/**
 * Switches a flag of the group and leaves the member list as it is, so the listed names are still
 * there when the flag is turned off again.
 */
function IncludeAll({ kind }: { kind: MemberKind }) {
  const texts = useAppLocalizations();
  const { includeAll, includeAllTip } = kind.textsOf(texts);
  const { group, change } = useMembers(kind);
  const explain = () => void showMessage(includeAllTip, { title: texts.tip, cancelable: false });
  // A flag that was never set counts as off.
  const isOn = group[kind.includesAll] ?? false;
  // Used by the switch and by the row around it, so pressing either has the same effect.
  const toggle = () => change(() => ({ [kind.includesAll]: !isOn }));
  // Not a `SwitchItem`: its label would belong to the first control in it, which here is the button.
  return (
    <CommonCard type="filled" radius={20}>
      <ListItem
        title={
          <span className={css.explained}>
            {includeAll}
            <IconButton icon={infoIcon} label={texts.tip} isCompact onPressed={explain} />
          </span>
        }
        trailing={<Switch label={includeAll} value={isOn} onChanged={toggle} />}
        onPressed={toggle}
      />
    </CommonCard>
  );
}

interface MemberRowProps {
  kind: MemberKind;
  name: string;
  onRemoved: () => void;
}

/**
 * A name that is no longer valid is still shown, marked and with an explanation, so that the user
 * can remove it. `onRemoved` only marks the row; the parent changes the list.
 */
function MemberRow({ kind, name, onRemoved }: MemberRowProps) {
  const texts = useAppLocalizations();
  const profileId = useProfileId();
  const isValid = useAtomValue(kind.isValid([profileId, name]));
  const known = useKnown();
  return (
    <DecorationListItem
      isInvalid={!isValid}
      leading={
        <IconButton
          icon={removeIcon}
          label={`${texts.remove} ${name}`}
          type="tonal"
          isCompact
          onPressed={onRemoved}
        />
      }
      title={<TooltipText>{name}</TooltipText>}
      subtitle={kind.detailOf(known, name)}
      trailing={
        <>
          {!isValid && <InfoMessageButton message={kind.textsOf(texts).invalid(name)} />}
          <Icon svg={handleIcon} />
        </>
      }
    />
  );
}

/**
 * The counterpart of `EditMembers`: a pressed entry fades out at once, and its name is appended to
 * the group after a shorter delay.
 */
function AddMembers({ kind }: { kind: MemberKind }) {
  const texts = useAppLocalizations();
  const known = useKnown();
  const { group, changeNames } = useMembers(kind);
  // New names go to the end: with DIRECT, Gone in the group, adding South and REJECT gives DIRECT,
  // Gone, South, REJECT.
  const { marked, mark } = useMarks(quietTime.add, (added) => changeNames((now) => [...now, ...added]));
  // Worked out from the group being edited, including unsaved changes, so a renamed group is not
  // offered under its old name. Sections without choices are dropped, and with none left the page
  // shows `emptyText`.
  const sections = kind.candidates(group, known, texts).filter(({ choices }) => choices.length > 0);
  return (
    <ChoicePage title={kind.textsOf(texts).add} sections={sections} emptyText={texts.noData} marked={marked}>
      {({ name, detail }) => (
        <ExternalDismissible isDismissed={marked.has(name)} effect="fade">
          <DecorationListItem
            title={<TooltipText>{name}</TooltipText>}
            subtitle={detail}
            trailing={
              <IconButton
                icon={addIcon}
                label={`${texts.add} ${name}`}
                type="tonal"
                isCompact
                onPressed={() => mark(name)}
              />
            }
          />
        </ExternalDismissible>
      )}
    </ChoicePage>
  );
}

/**
 * Gathers what `detailOf` and `candidates` need to know about the profile. It must be called
 * inside a `ProfileIdProvider`, and `config` is an empty configuration until the real one has been
 * read.
 */
function useKnown() {
  return {
    config: useProfileConfig(),
    data: useAtomValue(customOverwriteDateProvider(useProfileId())),
  };
}
