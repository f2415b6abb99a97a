/** Wi-Fi networks on which the proxy pauses, and the permissions this needs. */
import { useAtom, useAtomValue, useStore } from 'jotai';
import type { ReactNode } from 'react';
import { permissionsProvider } from '../../actions/permissions.ts';
import { moveItem } from '../../common/collections.ts';
import { useAppLocalizations } from '../../l10n/localizations.ts';
import { app } from '../../native/app.ts';
import { showMessage } from '../../navigation/messages.ts';
import { useRoute } from '../../navigation/NavigatorView.tsx';
import { batteryOptimizationDisableProvider, locationPermissionsProvider } from '../../providers/device.ts';
import { loadingProvider } from '../../providers/screen-state.ts';
import { excludeSSIDsProvider } from '../../providers/settings.ts';
import { InfoMessageButton } from '../../widgets/card/InfoHeader.tsx';
import { Button } from '../../widgets/control/Button.tsx';
import { useDialogs } from '../../widgets/dialog/dialogs.tsx';
import { DecorationListItem, SelectedDecorationListItem } from '../../widgets/list/DecorationListItem.tsx';
import { ReorderList } from '../../widgets/list/ReorderList.tsx';
import { InfoSection, ListHeader, ListView } from '../../widgets/list/Section.tsx';
import { SelectionActions, useSelection } from '../../widgets/list/selection.tsx';
import { CommonScaffold } from '../../widgets/page/CommonScaffold.tsx';
import { CommonCircleLoading } from '../../widgets/status/CommonCircleLoading.tsx';
import { NullStatus } from '../../widgets/status/NullStatus.tsx';
import { TooltipText } from '../../widgets/TooltipText.tsx';
import css from './OnDemandView.module.css';

/**
 * The permissions are shown for information and do not lock anything: ExcludedNetworks reads
 * neither of them, so networks can be entered before access is granted.
 */
export function OnDemandView() {
  const texts = useAppLocalizations();
  return (
    <CommonScaffold title={texts.onDemand}>
      <ListView>
        <ListHeader title={texts.prerequisites} isFirst />
        <div className={css.rows}>
          <InfoSection>
            <BatteryItem />
            <LocationItem />
          </InfoSection>
        </div>
        <ExcludedNetworks />
      </ListView>
    </CommonScaffold>
  );
}

function BatteryItem() {
  const texts = useAppLocalizations();
  const store = useStore();
  // Both the status and the checking flag come from providers. While a check runs, the spinner
  // replaces the button, so a stale status is not shown and the settings cannot be opened from
  // here.
  const isDisabled = useAtomValue(batteryOptimizationDisableProvider);
  const isChecking = useAtomValue(loadingProvider('batteryOptimization'));
  // Opening the system settings gives no result that is used here, so the request is noted on the
  // shared permissions object first. The object is read from the store at the time of the press
  // and changed in place, which does not render this row again.
  const authorize = () => {
    store.get(permissionsProvider).batteryCheckRequested = true;
    void app.openBatteryOptimizationSettings();
  };
  return (
    <PermissionItem title={texts.ignoreBatteryOptimization} description={texts.batteryOptimizationDesc}>
      {isChecking ? (
        <CommonCircleLoading />
      ) : (
        <>
          <InfoMessageButton message={texts.batteryOptimizationStatusTip} />
          <AuthorizeButton isAuthorized={isDisabled} onPressed={authorize} />
        </>
      )}
    </PermissionItem>
  );
}

/**
 * Unlike the battery row, this one can ask for the permission directly and has to deal with the
 * answer. The button itself follows locationPermissionsProvider, not the result of the request.
 */
function LocationItem() {
  const texts = useAppLocalizations();
  const route = useRoute();
  const permissions = useAtomValue(permissionsProvider);
  const permission = useAtomValue(locationPermissionsProvider);
  const authorize = async () => {
    // After a permanent denial no request is made; the app's settings are opened at once, without
    // the explanation used below.
    if (permission === 'permanentlyDenied') return app.openAppSettings();
    const result = await permissions.requestLocation();
    // The user can leave the page while the request is pending. Without a route there is nothing
    // to compare, and the page counts as still open.
    const isLeft = route?.isOpen === false;
    // A plain denial is explained only if the page is still open. With the page left, "denied"
    // ends silently, but "permanentlyDenied" still leads to the message, since from then on only
    // the settings can help.
    if (result === 'granted' || (isLeft && result === 'denied')) return;
    const wantsSettings = await showMessage(texts.locationPermissionDeniedMessage, {
      title: texts.locationPermissionRequired,
      confirmText: texts.go,
    });
    if (wantsSettings) await app.openAppSettings();
  };
  return (
    <PermissionItem title={texts.locationPermission} description={texts.locationPermissionDesc}>
      <AuthorizeButton isAuthorized={permission === 'granted'} onPressed={() => void authorize()} />
    </PermissionItem>
  );
}

interface PermissionItemProps {
  title: string;
  description: string;
  children: ReactNode;
}

/**
 * The whole row is passed as the list item's title: the name and description in one span, the
 * controls given as children in another.
 */
function PermissionItem({ title, description, children }: PermissionItemProps) {
  return (
    <DecorationListItem
      title={
        <span className={css.permission}>
          <span className={css.texts}>
            {title}
            <span className={css.description}>{description}</span>
          </span>
          <span className={css.controls}>{children}</span>
        </span>
      }
    />
  );
}

function AuthorizeButton({ isAuthorized, onPressed }: { isAuthorized: boolean; onPressed: () => void }) {
  const texts = useAppLocalizations();
  return (
    <Button
      type="filled"
      isCompact
      isDanger={!isAuthorized}
      onPressed={() => {
        // The button stays in place as a status label once authorized. This check makes presses do
        // nothing then, so neither the settings nor a request is started again.
        if (!isAuthorized) onPressed();
      }}
    >
      {isAuthorized ? texts.authorized : texts.tapToAuthorize}
    </Button>
  );
}

/**
 * The SSID itself serves as the list key and as the selection id, so the list must not hold
 * duplicates; useNameDialog keeps it that way. Deleting and moving start from the current list
 * instead of the rendered one.
 */
function ExcludedNetworks() {
  const texts = useAppLocalizations();
  const [names, setNames] = useAtom(excludeSSIDsProvider);
  const selection = useSelection(names);
  const edit = useNameDialog();
  return (
    <>
      <ListHeader
        title={texts.excludeSsids}
        subtitle={texts.excludeSsidsDesc}
        actions={
          <SelectionActions
            selection={selection}
            onAdd={() => void edit()}
            onDelete={() => setNames((now) => now.filter((name) => !selection.selected.has(name)))}
          />
        }
      />
      {names.length === 0 ? (
        <div className={css.empty}>
          <NullStatus label={texts.ssidsEmpty} picture="data" />
        </div>
      ) : (
        <div className={css.rows}>
          <ReorderList
            items={names}
            keyOf={(name) => name}
            onMoved={(from, to) => setNames((now) => moveItem(now, from, to))}
          >
            {(name) => (
              <SelectedDecorationListItem
                title={<TooltipText lines={2}>{name}</TooltipText>}
                isSelected={selection.selected.has(name)}
                isEditing={selection.isSelecting}
                onSelected={() => selection.toggle(name)}
                onPressed={() => void edit(name)}
              />
            )}
          </ReorderList>
        </div>
      )}
    </>
  );
}

/** Returns a function that adds an SSID or edits the given one. An edited SSID moves to the end of the list. */
function useNameDialog() {
  const texts = useAppLocalizations();
  const { ask } = useDialogs();
  const [names, setNames] = useAtom(excludeSSIDsProvider);
  // Called without an argument it adds, with an SSID it edits. The test is for undefined, not for
  // an empty string.
  return async (old?: string) => {
    const name = await ask({
      title: old === undefined ? texts.addSsid : texts.editSsid,
      hint: 'SSID',
      value: old ?? '',
      maxLength: 32,
      // The old name is let through, so confirming an unchanged dialog is no error. Names are
      // compared exactly: "Home" and "home" are two networks. The list used here is the one from
      // the render that opened the dialog.
      validator: (text) => {
        if (text === '') return texts.emptyTip('SSID');
        return text !== old && names.includes(text) ? texts.existsTip('SSID') : undefined;
      },
    });
    // Cancelling, or confirming the same name, must not write, as the next line would move the
    // entry to the end.
    if (name === undefined || name === old) return;
    // With a, b, c in the list, editing a to d gives b, c, d. The new name is filtered out too, in
    // case it was added since the dialog opened. When adding, old is undefined and matches no
    // entry.
    setNames((now) => [...now.filter((other) => other !== old && other !== name), name]);
  };
}
