/** Backs up and restores everything, in a file or on a WebDAV server. */
import accountIcon from '@material-design-icons/svg/filled/account_box.svg?raw';
import { useAtom, useAtomValue, useSetAtom } from 'jotai';
import { useEffect, useState } from 'react';
import { archiveActionProvider } from '../../actions/backup/archive-action.ts';
import { leavesBackupFolder } from '../../actions/backup/dav-client.ts';
import { field } from '../../common/field.ts';
import { useAppLocalizations } from '../../l10n/localizations.ts';
import { DAVProps, RestoreStrategy, type RestoreOption } from '../../models/settings.ts';
import { loadingProvider } from '../../providers/screen-state.ts';
import { appSettingProvider, davSettingProvider } from '../../providers/settings.ts';
import { useSignalColor } from '../../theme/signal-color.ts';
import { Button } from '../../widgets/control/Button.tsx';
import { CommonDialog } from '../../widgets/dialog/CommonDialog.tsx';
import { useDialogs } from '../../widgets/dialog/dialogs.tsx';
import { useClose } from '../../widgets/dialog/InputDialog.tsx';
import { FadeBox } from '../../widgets/FadeBox.tsx';
import { Icon } from '../../widgets/Icon.tsx';
import { ListItem } from '../../widgets/list/ListItem.tsx';
import { InputItem } from '../../widgets/list/OpenItem.tsx';
import { ListView, Section } from '../../widgets/list/Section.tsx';
import { CommonScaffold } from '../../widgets/page/CommonScaffold.tsx';
import { ProgressRing } from '../../widgets/status/CommonCircleLoading.tsx';
import { TooltipText } from '../../widgets/TooltipText.tsx';
import { WebDAVFormDialog } from './WebDAVFormDialog.tsx';
import css from './BackupAndRestore.module.css';

/**
 * Builds a throwaway DAVProps just to read the file name it fills in by default, so the name is
 * defined in one place. The account fields passed here are not used.
 */
const defaultFileName = DAVProps({ uri: '', user: '' }).fileName;

export function BackupAndRestore() {
  const texts = useAppLocalizations();
  const isLoading = useAtomValue(loadingProvider('backup_restore'));
  // Without a bound account this is empty, and the remote section shrinks to the row that offers
  // to bind one. The file and archive rows appear only with a server, so they need no check of
  // their own. Local backup does not depend on it.
  const server = useAtomValue(davSettingProvider);
  return (
    <CommonScaffold title={texts.backupAndRestore} isLoading={isLoading}>
      <ListView>
        <Section title={texts.remote} isFirst>
          {server ? <AccountItem server={server} /> : <NoAccountItem />}
          {server && <FileItem server={server} />}
          {server && <ArchiveItems place="server" />}
        </Section>
        <Section title={texts.local}>
          <ArchiveItems place="file" />
        </Section>
        <Section title={texts.options}>
          <StrategyItem />
        </Section>
      </ListView>
    </CommonScaffold>
  );
}

function NoAccountItem() {
  const texts = useAppLocalizations();
  return (
    <ListItem
      leading={<Icon svg={accountIcon} />}
      title={texts.noInfo}
      isWrapping
      subtitle={texts.pleaseBindWebDAV}
      trailing={<FormButton server={null} text={texts.bind} />}
    />
  );
}

function AccountItem({ server }: { server: DAVProps }) {
  const texts = useAppLocalizations();
  return (
    <ListItem
      leading={<Icon svg={accountIcon} />}
      title={<TooltipText lines={2}>{server.user}</TooltipText>}
      subtitle={
        <span className={css.status}>
          {texts.connectivity}
          <StatusMark server={server} />
        </span>
      }
      trailing={<FormButton server={server} text={texts.edit} />}
    />
  );
}

/**
 * A null server opens the form for a first binding, while an existing one is passed on for
 * editing.
 */
function FormButton({ server, text }: { server: DAVProps | null; text: string }) {
  const { show } = useDialogs();
  return (
    <Button type="tonal" onPressed={() => void show(<WebDAVFormDialog server={server} />)}>
      {text}
    </Button>
  );
}

/** Shows whether the server is reachable. The previous result stays until the next one arrives. */
function StatusMark({ server: { uri, user, password } }: { server: DAVProps }) {
  const texts = useAppLocalizations();
  const action = useAtomValue(archiveActionProvider);
  const green = useSignalColor('green');
  // Undefined means that no check has finished yet and shows the ring; true and false show a
  // coloured dot. It is not reset when a new check starts.
  const [isReachable, setReachable] = useState<boolean>();
  // isServerReachable takes no arguments, so the address, user and password are listed as
  // dependencies only to repeat the check when one of them changes. They are taken out of the
  // server object because renaming the backup file creates a new object, which would otherwise
  // trigger a needless request.
  useEffect(() => {
    // Belongs to this run of the effect alone. If the password is edited while a check is under
    // way, the cleanup sets the flag to false, and the late answer for the old password cannot
    // overwrite the newer one.
    let isWanted = true;
    void action.isServerReachable().then((result) => isWanted && setReachable(result));
    return () => void (isWanted = false);
  }, [action, uri, user, password]);
  return (
    <span className={css.mark}>
      <FadeBox id={String(isReachable)}>
        {isReachable === undefined ? (
          <ProgressRing />
        ) : (
          <span
            className={css.dot}
            role="img"
            aria-label={isReachable ? texts.connected : texts.disconnected}
            style={{ background: isReachable ? green : 'var(--error)' }}
          />
        )}
      </FadeBox>
    </span>
  );
}

function FileItem({ server }: { server: DAVProps }) {
  const texts = useAppLocalizations();
  // The setter is used with an updater that replaces only the file name and keeps the other
  // account fields. If the account is gone by then, the empty value stays as it is instead of
  // becoming a partial account.
  const setServer = useSetAtom(davSettingProvider);
  return (
    <InputItem
      title={texts.file}
      subtitle={server.fileName}
      dialog={{
        title: texts.file,
        hint: texts.file,
        value: server.fileName,
        resetValue: defaultFileName,
        // Returns the message to show, or undefined to accept the name. The empty case comes first
        // because it has its own message; names that would lead out of the backup folder are
        // refused next.
        validator: (text) => {
          if (!text) return texts.emptyTip(texts.file);
          return leavesBackupFolder(text) ? texts.webDAVBadFileName : undefined;
        },
      }}
      onChanged={(fileName) => setServer((now) => now && { ...now, fileName })}
    />
  );
}

/**
 * Maps each place to the method names of the archive action, so one component serves both
 * sections. `as const` keeps the names as literal types; as plain strings they could not index the
 * action. For "server", backing up calls backupToServer.
 */
const actions = {
  server: { backup: 'backupToServer', restore: 'restoreFromServer' },
  file: { backup: 'backupToFile', restore: 'restoreFromFile' },
} as const;

function ArchiveItems({ place }: { place: keyof typeof actions }) {
  const texts = useAppLocalizations();
  const { show } = useDialogs();
  const action = useAtomValue(archiveActionProvider);
  const names = actions[place];
  const restore = async () => {
    // While another archive task is running, the options are not even asked for. That case and a
    // dismissed dialog both end without an option, and nothing is restored.
    const option = action.isBusy ? undefined : await show<RestoreOption>(<RestoreOptionsDialog />);
    if (option) await action[names.restore](option);
  };
  const isRemote = place === 'server';
  return (
    <Section>
      <ListItem
        title={texts.backup}
        subtitle={isRemote ? texts.remoteBackupDesc : texts.localBackupDesc}
        onPressed={() => void action[names.backup]()}
      />
      <ListItem
        title={texts.restore}
        subtitle={isRemote ? texts.restoreFromWebDAVDesc : texts.restoreFromFileDesc}
        onPressed={() => void restore()}
      />
    </Section>
  );
}

function RestoreOptionsDialog() {
  const texts = useAppLocalizations();
  const close = useClose();
  // Returns a handler for each row. The option passed to `close` becomes the result of `show` in
  // ArchiveItems, so closeWith('all') leads to a restore of all data.
  const closeWith = (option: RestoreOption) => () => close(option);
  return (
    <CommonDialog title={texts.restore} padding="16px 8px">
      <ListItem title={texts.restoreOnlyConfig} onPressed={closeWith('onlyProfiles')} />
      <ListItem title={texts.restoreAllData} onPressed={closeWith('all')} />
    </CommonDialog>
  );
}

function StrategyItem() {
  const texts = useAppLocalizations();
  const { choose } = useDialogs();
  const [value, setValue] = useAtom(field(appSettingProvider, 'restoreStrategy'));
  // The text key is put together from the strategy's name, so each value in RestoreStrategy.names
  // needs a matching `restoreStrategy_` entry in the localizations.
  const textOf = (strategy: RestoreStrategy) => texts[`restoreStrategy_${strategy}`];
  const change = async () => {
    const title = texts.restoreStrategy;
    // The chosen value comes wrapped in an object, so the check below asks whether the user chose
    // at all, not whether the value is truthy. Dismissing the dialog keeps the current strategy.
    const choice = await choose({ title, options: RestoreStrategy.names, value, textOf });
    if (choice) setValue(choice.value);
  };
  return (
    <ListItem
      title={texts.restoreStrategy}
      isWrapping
      trailing={
        <Button type="filled" isCompact onPressed={() => void change()}>
          {textOf(value)}
        </Button>
      }
      onPressed={() => void change()}
    />
  );
}
