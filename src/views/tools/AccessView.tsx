/** Which installed apps use the VPN. Changes count only once they are saved. */
import actionIcon from '@material-design-icons/svg/filled/emergency.svg?raw';
import deselectIcon from '@material-design-icons/svg/filled/deselect.svg?raw';
import searchIcon from '@material-design-icons/svg/filled/search.svg?raw';
import selectAllIcon from '@material-design-icons/svg/filled/select_all.svg?raw';
import switchIcon from '@material-design-icons/svg/filled/swap_horiz.svg?raw';
import settingsIcon from '@material-design-icons/svg/filled/tune.svg?raw';
import { useAtom, useAtomValue, useSetAtom, useStore } from 'jotai';
import { useLayoutEffect, useMemo, useState } from 'react';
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
import { CommonPopupMenu } from '../../widgets/control/CommonPopupMenu.tsx';
import { FadeBox } from '../../widgets/FadeBox.tsx';
import { CheckboxItem } from '../../widgets/list/ListItem.tsx';
import { CommonScaffold, useScaffold } from '../../widgets/page/CommonScaffold.tsx';
import { useShowSheet } from '../../widgets/page/sheets.tsx';
import { CommonCircleLoading } from '../../widgets/status/CommonCircleLoading.tsx';
import { NullStatus } from '../../widgets/status/NullStatus.tsx';
import { PackageIcon } from '../PackageIcon.tsx';
import { normalizedProps, shownPackages, togglePicks, withoutVpn, withPicks } from './access-control.ts';
import { AccessControlPanel } from './AccessControlPanel.tsx';
import css from './AccessView.module.css';

const storedProvider = field(vpnSettingProvider, 'accessControlProps');
const editedProvider = accessControlStateProvider;
const queryOfPage = queryProvider('access');

export function AccessView() {
  const texts = useAppLocalizations();
  const setQuery = useSetAtom(queryOfPage);
  const isLoading = useAtomValue(loadingProvider('access'));
  const isLoaded = useLoadedPackages();
  const { isChanged, save } = useEditing();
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
  const [isLoaded, setLoaded] = useState(false);
  useLayoutEffect(() => {
    void safeRun(load).then(() => setLoaded(true));
  }, [load]);
  return isLoaded;
}

/** The page works on a copy of the setting, which is gone when the page closes. */
function useEditing() {
  const texts = useAppLocalizations();
  const store = useStore();
  const packages = useAtomValue(packagesProvider);
  const [stored, setStored] = useAtom(storedProvider);
  const edited = useAtomValue(editedProvider);
  useLayoutEffect(() => store.set(editedProvider, store.get(storedProvider)), [store]);

  const isChanged = !equal(normalizedProps(packages, stored), normalizedProps(packages, edited));
  const save = () => setStored(normalizedProps(packages, edited));
  useBackGuard(async () => {
    if (isChanged && (await showMessage(texts.saveChanges))) save();
    return true;
  });
  return { isChanged, save };
}

/** Picked apps stand on top, but none moves when it is ticked: only when the user looks at the list anew. */
function useShownPackages(): readonly Package[] {
  const packages = useAtomValue(packagesProvider);
  const edited = useAtomValue(editedProvider);
  const query = useAtomValue(queryOfPage);
  const { mode } = edited;
  const [look, setLook] = useState({ mode, query, first: currentAccessList(edited) });
  if (look.mode !== mode || look.query !== query) setLook({ mode, query, first: currentAccessList(edited) });
  return useMemo(
    () => shownPackages(packages, edited, { first: look.first, query }),
    [packages, edited, look, query],
  );
}
