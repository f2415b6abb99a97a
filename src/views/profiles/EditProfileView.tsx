/** The form of one profile: name, address, automatic update, file. */
import closeIcon from '@material-design-icons/svg/filled/close.svg?raw';
import saveIcon from '@material-design-icons/svg/filled/save.svg?raw';
import uploadIcon from '@material-design-icons/svg/filled/upload.svg?raw';
import editIcon from '@material-design-icons/svg/filled/edit.svg?raw';
import { useAtomValue } from 'jotai';
import { useEffect, useRef, useState } from 'react';
import { fromMilliseconds } from '../../../values/time.ts';
import { profileFileActionProvider } from '../../actions/profiles/profile-file-action.ts';
import { setupActionProvider } from '../../actions/setup-action.ts';
import { isUrl } from '../../common/http/address.ts';
import { useAppLocalizations, type AppLocalizations } from '../../l10n/localizations.ts';
import { relativeTimeText } from '../../l10n/relative-time.ts';
import type { Profile } from '../../models/profile.ts';
import { trafficText } from '../../models/traffic.ts';
import { showMessage } from '../../navigation/messages.ts';
import { useBackGuard } from '../../navigation/NavigatorView.tsx';
import { IconButton } from '../../widgets/control/Button.tsx';
import { CommonChip } from '../../widgets/control/CommonChip.tsx';
import { CommonFloatingActionButton } from '../../widgets/control/CommonFloatingActionButton.tsx';
import { TextField } from '../../widgets/control/TextField.tsx';
import { Icon } from '../../widgets/Icon.tsx';
import { ListItem, SwitchItem } from '../../widgets/list/ListItem.tsx';
import { AppBar } from '../../widgets/page/AppBar.tsx';
import { CommonScaffold } from '../../widgets/page/CommonScaffold.tsx';
import { useSheet } from '../../widgets/page/sheets.tsx';
import css from './EditProfileView.module.css';
import { useProfileFile } from './use-profile-file.tsx';

/** In microseconds. */
const minute = 60e6;

interface Form {
  label: string;
  url: string;
  autoUpdate: boolean;
  /** In minutes, as typed. */
  interval: string;
}

export function EditProfileView({ profile }: { profile: Profile }) {
  const texts = useAppLocalizations();
  const [form, setForm] = useState<Form>({
    label: profile.label,
    url: profile.url,
    autoUpdate: profile.autoUpdate,
    interval: String(Math.trunc(profile.autoUpdateDuration / minute)),
  });
  const [isChecked, setIsChecked] = useState(false);
  const rows = useRef<HTMLDivElement>(null);
  const file = useProfileFile(profile);
  const problems = problemsOf(form, profile, texts);
  const save = useSave(profile, file.pending);
  const submit = async () => {
    setIsChecked(true);
    if (!Object.values(problems).some(Boolean)) await save(form);
  };
  useBackGuard(async () => {
    if (!(await showMessage(texts.fileIsUpdate))) return true;
    void submit();
    return false;
  }, file.pending !== null);
  useApplyWhenClosed();

  const field = (name: 'label' | 'url' | 'interval') => ({
    value: form[name],
    error: isChecked ? problems[name] : undefined,
    // The field of the address has several lines, but an address has one.
    onChanged: (value: string) => setForm((now) => ({ ...now, [name]: value.replaceAll('\n', '') })),
    onSubmitted: () => focusNextField(rows.current!),
  });
  return (
    <CommonScaffold
      appBar={<Bar />}
      floatingActionButton={
        <CommonFloatingActionButton icon={saveIcon} label={texts.save} onPressed={() => void submit()} />
      }
    >
      <div ref={rows} className={css.form}>
        <TextField label={texts.name} {...field('label')} />
        {profile.url && (
          <>
            <TextField label={texts.url} type="url" maxLines={5} {...field('url')} />
            <div className={css.row}>
              <SwitchItem
                title={texts.autoUpdate}
                value={form.autoUpdate}
                onChanged={(autoUpdate) => setForm((now) => ({ ...now, autoUpdate }))}
              />
            </div>
            {form.autoUpdate && <TextField label={texts.autoUpdateInterval} {...field('interval')} />}
          </>
        )}
        <FileRow file={file} />
      </div>
    </CommonScaffold>
  );
}

function focusNextField(form: HTMLElement) {
  const fields = [...form.querySelectorAll<HTMLElement>('input[type=text], textarea')];
  fields[fields.findIndex((field) => field.matches(':focus')) + 1]?.focus();
}

/** Its button asks before it closes the form, as the phone's own back button does. */
function Bar() {
  const texts = useAppLocalizations();
  const { type, leave } = useSheet();
  if (type === 'page') return <AppBar isCentered title={texts.edit} />;
  const close = <IconButton icon={closeIcon} label={texts.close} onPressed={leave} />;
  return <AppBar isCentered title={texts.edit} leading={null} actions={close} />;
}

function FileRow({ file }: { file: ReturnType<typeof useProfileFile> }) {
  const texts = useAppLocalizations();
  if (!file.info) return null;
  const { size, modified } = file.info;
  return (
    <div className={css.row}>
      <ListItem
        title={texts.profile}
        subtitle={
          <span className={css.file}>
            {`${trafficText(size)}  ·  ${relativeTimeText(fromMilliseconds(modified), texts)}`}
            <span className={css.buttons}>
              <CommonChip
                label={texts.edit}
                avatar={<Icon svg={editIcon} size={18} />}
                onPressed={() => void file.edit()}
              />
              <CommonChip
                label={texts.upload}
                avatar={<Icon svg={uploadIcon} size={18} />}
                onPressed={() => void file.upload()}
              />
            </span>
          </span>
        }
      />
    </div>
  );
}

/** What is wrong with each field that is shown. */
function problemsOf({ label, url, autoUpdate, interval }: Form, profile: Profile, texts: AppLocalizations) {
  const problem = {
    label: label === '' && texts.profileNameNullValidationDesc,
    url:
      (url === '' && texts.profileUrlNullValidationDesc) ||
      (!isUrl(url) && texts.profileUrlInvalidValidationDesc),
    interval:
      (interval === '' && texts.profileAutoUpdateIntervalNullValidationDesc) ||
      (durationOf(interval) === null && texts.profileAutoUpdateIntervalInvalidValidationDesc),
  };
  return {
    label: problem.label || undefined,
    url: (profile.url && problem.url) || undefined,
    interval: (profile.url && autoUpdate && problem.interval) || undefined,
  };
}

/** In microseconds; nothing for what is no whole number of minutes. */
function durationOf(interval: string): number | null {
  const duration = /^\s*\d+\s*$/.test(interval) ? Number(interval) * minute : NaN;
  return Number.isSafeInteger(duration) ? duration : null;
}

/** Stores the form, and closes it when that worked. */
function useSave(profile: Profile, file: Uint8Array | null) {
  const texts = useAppLocalizations();
  const { close } = useSheet();
  const action = useAtomValue(profileFileActionProvider);
  const isSaving = useRef(false);
  const store = async ({ label, url, autoUpdate, interval }: Form) => {
    // The next update would replace the file that the user has just made.
    const endsUpdates = file && url && autoUpdate && (await showMessage(texts.profileHasUpdate));
    const fields = {
      label,
      url,
      autoUpdate: autoUpdate && !endsUpdates,
      autoUpdateDuration: durationOf(interval) ?? profile.autoUpdateDuration,
    };
    if (await action.save(profile.id, fields, file)) close();
  };
  return async (form: Form) => {
    if (isSaving.current) return;
    isSaving.current = true;
    await store(form);
    isSaving.current = false;
  };
}

/** The core gets what was changed here, and in the overrides of the profile before. */
function useApplyWhenClosed() {
  const setup = useAtomValue(setupActionProvider);
  useEffect(() => () => setup.applyProfileDebounce(), [setup]);
}
