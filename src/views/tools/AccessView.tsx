/** Selects which installed apps use the VPN. Changes take effect only when saved. */
import actionIcon from '@material-design-icons/svg/filled/emergency.svg?raw';
import deselectIcon from '@material-design-icons/svg/filled/deselect.svg?raw';
import searchIcon from '@material-design-icons/svg/filled/search.svg?raw';
import selectAllIcon from '@material-design-icons/svg/filled/select_all.svg?raw';
import switchIcon from '@material-design-icons/svg/filled/swap_horiz.svg?raw';
import settingsIcon from '@material-design-icons/svg/filled/tune.svg?raw';
import { useAtom, useAtomValue, useSetAtom, useStore } from 'jotai';
import { useEffect, useMemo, useState } from 'react';
import { Virtualizer } from 'virtua';
import { equal } from '../../../values/equal.ts';
import { loadingRun, safeRun } from '../../actions/safe-run.ts';
import { field } from '../../common/field.ts';
import { useAppLocalizations } from '../../l10n/localizations.ts';
import { currentAccessList, type Package } from '../../models/access-control.ts';
import { app } from '../../native/app.ts';
import { showMessage } from '../../navigation/messages.ts';
import { useBackGuard } from '../../navigation/NavigatorView.tsx';
import { Packages, packagesProvider } from '../../providers/device.ts';
import { accessControlStateProvider, loadingProvider, queryProvider } from '../../providers/screen-state.ts';
import { vpnSettingProvider } from '../../providers/settings.ts';
import { Button } from '../../widgets/control/Button.tsx';
import { CommonFloatingActionButton } from '../../widgets/control/CommonFloatingActionButton.tsx';
import { CommonPopupMenu, type PopupMenuItemData } from '../../widgets/control/CommonPopupMenu.tsx';
import { FadeBox } from '../../widgets/FadeBox.tsx';
import { CheckboxItem } from '../../widgets/list/ListItem.tsx';
import { CommonScaffold, useScaffold } from '../../widgets/page/CommonScaffold.tsx';
import { useShowSheet } from '../../widgets/page/sheets.tsx';
import { CommonCircleLoading } from '../../widgets/status/CommonCircleLoading.tsx';
import { NullStatus } from '../../widgets/status/NullStatus.tsx';
import { TooltipText } from '../../widgets/TooltipText.tsx';
import { PackageIcon } from '../PackageIcon.tsx';
import { normalizedProps, shownPackages, togglePicks, withoutVpn, withPicks } from './access-control.ts';
import { AccessControlPanel } from './AccessControlPanel.tsx';
import css from './AccessView.module.css';

/**
 * Writing here changes the VPN setting itself. The page does so only through `save` in useSaving;
 * everything else works on `editedProvider`.
 */
const storedProvider = field(vpnSettingProvider, 'accessControlProps');
const editedProvider = accessControlStateProvider;
const queryOfPage = queryProvider('access');

export function AccessView() {
  const store = useStore();
  // The page edits a copy of the setting. Reset it before the first render, to drop leftovers of the last visit.
  useState(() => store.set(editedProvider, store.get(storedProvider)));
  // A separate component, so that its hooks first run after the reset above. useShownPackages
  // would otherwise capture its initial order from the previous visit's selection.
  return <AccessPage />;
}

function AccessPage() {
  const texts = useAppLocalizations();
  const setQuery = useSetAtom(queryOfPage);
  const isLoading = useAtomValue(loadingProvider('access'));
  const isLoaded = useLoadedPackages();
  const { isChanged, save } = useSaving();
  const packages = useShownPackages();
  return (
    <CommonScaffold
      title={texts.appAccessControl}
      isLoading={isLoading}
      searchState={{ onSearch: setQuery, autoAddSearch: false }}
      actions={
        <>
          {isChanged && (
            <Button type="tonal" isCompact onPressed={save}>
              {texts.save}
            </Button>
          )}
          <Menu />
        </>
      }
      floatingActionButton={<SelectAllButton packages={packages} />}
    >
      <PackageList packages={packages} isLoaded={isLoaded} />
    </CommonScaffold>
  );
}

function useLoadedPackages(): boolean {
  const load = useSetAtom(Packages.load);
  // Tells "not loaded yet" apart from "no apps". Until it turns true, PackageList shows the
  // spinner instead of the empty notice.
  const [isLoaded, setLoaded] = useState(false);
  useEffect(() => {
    void safeRun(load).then(() => setLoaded(true));
  }, [load]);
  return isLoaded;
}

function useSaving() {
  const texts = useAppLocalizations();
  const packages = useAtomValue(packagesProvider);
  const [stored, setStored] = useAtom(storedProvider);
  const edited = useAtomValue(editedProvider);
  // Both sides are normalized against the installed packages, so a difference that normalizing
  // removes does not offer a save. `save` writes the same normalized form, after which the two
  // sides compare equal and the button goes away.
  const isChanged = !equal(normalizedProps(packages, stored), normalizedProps(packages, edited));
  const save = () => setStored(normalizedProps(packages, edited));
  // The guard returns true in each case, so the page closes whatever the user answers; the dialog
  // decides only whether the edits are stored. Without changes it is not shown at all.
  useBackGuard(async () => {
    if (isChanged && (await showMessage(texts.saveChanges))) save();
    return true;
  });
  return { isChanged, save };
}

/**
 * Selected apps are listed first. Ticking an app does not move it; that order is refreshed when the mode or query
 * changes.
 */
function useShownPackages(): readonly Package[] {
  const packages = useAtomValue(packagesProvider);
  const edited = useAtomValue(editedProvider);
  const query = useAtomValue(queryOfPage);
  const { mode } = edited;
  // `first` is a snapshot of the selection, kept together with the mode and query it was taken
  // for. Rows are ordered by this snapshot while the checkboxes follow the live selection, which
  // is why a ticked row stays under the pointer.
  const [look, setLook] = useState({ mode, query, first: currentAccessList(edited) });
  // Setting state during render makes React render again at once, before the children see the
  // outdated order. The new `look` holds the current mode and query, so the condition is false on
  // the next pass and the rendering settles.
  if (look.mode !== mode || look.query !== query) setLook({ mode, query, first: currentAccessList(edited) });
  // `edited` is a dependency because the filters and sort order live in it. A tick therefore
  // recomputes the list too, but with the same `first`.
  return useMemo(
    () => shownPackages(packages, edited, { first: look.first, query }),
    [packages, edited, look, query],
  );
}

function PackageList({ packages, isLoaded }: { packages: readonly Package[]; isLoaded: boolean }) {
  const texts = useAppLocalizations();
  const [edited, setEdited] = useAtom(editedProvider);
  const picks = new Set(currentAccessList(edited));
  // Counts only the packages on screen. If Maps and Pay are selected and a search leaves Mail and
  // Maps, the banner shows 1.
  const count = packages.filter(({ packageName }) => picks.has(packageName)).length;
  return (
    <div className={css.page} data-off={!edited.enable || undefined}>
      <div className={css.banner}>
        <p>
          {edited.mode === 'acceptSelected' ? texts.accessControlAllowDesc : texts.accessControlNotAllowDesc}
        </p>
        <span className={css.count}>
          {texts.selected} <b>{count}</b>
        </span>
      </div>
      {!isLoaded ? (
        <div className={css.loading}>
          <CommonCircleLoading />
        </div>
      ) : packages.length === 0 ? (
        <NullStatus label={texts.noData} />
      ) : (
        <div className={css.list} tabIndex={0}>
          <Virtualizer as="ul" item="li" data={packages} itemSize={72}>
            {({ packageName, label }) => (
              <CheckboxItem
                key={packageName}
                minHeight={72}
                leading={<PackageIcon packageName={packageName} size={48} />}
                title={<TooltipText lines={2}>{label}</TooltipText>}
                subtitle={<TooltipText lines={2}>{packageName}</TooltipText>}
                value={picks.has(packageName)}
                onChanged={() => setEdited((now) => togglePicks(now, [packageName]))}
              />
            )}
          </Virtualizer>
        </div>
      )}
    </div>
  );
}

function SelectAllButton({ packages }: { packages: readonly Package[] }) {
  const texts = useAppLocalizations();
  const [edited, setEdited] = useAtom(editedProvider);
  const names = packages.map(({ packageName }) => packageName);
  // Only the packages on screen matter. While a search shows Mail and Maps, selecting these two is
  // enough to turn the button into its deselect form, whatever else is unselected.
  const isAll = names.every((name) => currentAccessList(edited).includes(name));
  return (
    <FadeBox id={isAll} kind="rotationScale">
      <CommonFloatingActionButton
        icon={isAll ? deselectIcon : selectAllIcon}
        label={isAll ? texts.cancelSelectAll : texts.selectAll}
        onPressed={() => setEdited((now) => togglePicks(now, names))}
      />
    </FadeBox>
  );
}

/**
 * usePickingActions is a hook, although it is called inside the items array. It must run on each
 * render, so don't move it into a condition or a callback.
 */
function Menu() {
  const texts = useAppLocalizations();
  const [isEnabled, setEnabled] = useAtom(field(editedProvider, 'enable'));
  // The hook is called here rather than in AccessPage because the menu is rendered inside the
  // scaffold it has to reach.
  const scaffold = useScaffold();
  const showSheet = useShowSheet();
  return (
    <CommonPopupMenu
      items={[
        {
          label: isEnabled ? texts.turnOff : texts.turnOn,
          icon: switchIcon,
          // Changes the working copy only, so switching access control on or off also waits for a
          // save.
          onPressed: () => setEnabled(!isEnabled),
        },
        { label: texts.search, icon: searchIcon, onPressed: scaffold?.clearSearchQuery },
        {
          label: texts.settings,
          icon: settingsIcon,
          // The sheet edits the same atom as this page, so no result has to be passed back when it
          // closes.
          onPressed: () => void showSheet(<AccessControlPanel />, { isScrollControlled: true }),
        },
        { label: texts.action, icon: actionIcon, subItems: usePickingActions() },
      ]}
    />
  );
}

/** Bulk selection: from the host's list of apps that should bypass the VPN, or through the clipboard. */
function usePickingActions(): readonly PopupMenuItemData[] {
  const texts = useAppLocalizations();
  const store = useStore();
  const pickForUser = async () => {
    const packages = store.get(packagesProvider);
    // The host's names are applied to the installed packages, so without those there is no point
    // in asking.
    if (packages.length === 0) return;
    // Uses the loading key that AccessPage watches, so the page shows progress meanwhile. A
    // failure is reported to the user and yields no names, which leaves the selection as it was.
    const names = await loadingRun(store, 'access', () => app.getChinaPackageNames(), { silence: false });
    // The updater receives the state at this moment, not at the time of the press, so edits made
    // while the host was answering are the basis of the result.
    if (names) store.set(editedProvider, (now) => withoutVpn(now, packages, names));
  };
  // Reads the store when pressed and writes one package name per line. It copies the whole list of
  // the current mode, including apps that a search or filter hides.
  const copy = () =>
    safeRun(() => navigator.clipboard.writeText(currentAccessList(store.get(editedProvider)).join('\n')));
  const paste = () =>
    safeRun(async () => {
      // Takes each run of non-blank characters as a name, so spaces, line feeds and Windows line
      // breaks all separate. "a\r\n\r\nb" gives a and b. Blank text gives null instead of an empty
      // array, and the selection then stays untouched.
      const names = (await navigator.clipboard.readText()).match(/\S+/g);
      if (names) store.set(editedProvider, (now) => withPicks(now, new Set(names)));
    });
  return [
    { label: texts.intelligentSelected, onPressed: () => void pickForUser() },
    { label: texts.clipboardExport, onPressed: () => void copy() },
    { label: texts.clipboardImport, onPressed: () => void paste() },
  ];
}
