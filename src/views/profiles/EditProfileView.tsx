/** The edit form of a profile: name, URL, auto-update and file. */
import closeIcon from '@material-design-icons/svg/filled/close.svg?raw';
import saveIcon from '@material-design-icons/svg/filled/save.svg?raw';
import uploadIcon from '@material-design-icons/svg/filled/upload.svg?raw';
import editIcon from '@material-design-icons/svg/filled/edit.svg?raw';
import { useAtomValue } from 'jotai';
import { useRef, useState } from 'react';
import { fromMilliseconds } from '../../../values/time.ts';
import { profileFileActionProvider } from '../../actions/profiles/profile-file-action.ts';
import { isUrl } from '../../common/http/url.ts';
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
import { useApplyWhenClosed } from '../use-apply-when-closed.ts';
import { useUnloadQuestion } from '../use-unload-question.ts';
import { useProfileFile } from './use-profile-file.tsx';

/** In microseconds. */
const minute = 60e6;

/**
 * Holds what the fields show, not what is stored. The interval stays text so that unfinished or
 * invalid input can remain in its field; `durationOf` converts it when checking and saving.
 */
interface Form {
  label: string;
  url: string;
  autoUpdate: boolean;
  /** In minutes, as typed. */
  interval: string;
}

/**
 * The form is a draft copied from the profile on the first render, so later changes to the
 * `profile` prop do not reset it. A replaced file is kept apart in `file.pending`, and both are
 * written together by `save`.
 */
export function EditProfileView({ profile }: { profile: Profile }) {
  const texts = useAppLocalizations();
  // The stored duration is in microseconds and is cut to whole minutes: 5,400,000,000 shows as 90,
  // and 90 seconds shows as 1.
  const [form, setForm] = useState<Form>({
    label: profile.label,
    url: profile.url,
    autoUpdate: profile.autoUpdate,
    interval: String(Math.trunc(profile.autoUpdateDuration / minute)),
  });
  // Errors stay hidden until the first attempt to save. After that they follow the typing, since
  // `problems` is computed on each render.
  const [isChecked, setIsChecked] = useState(false);
  const rows = useRef<HTMLDivElement>(null);
  const file = useProfileFile(profile);
  const problems = problemsOf(form, profile, texts);
  const save = useSave(profile, file.pending);
  const submit = async () => {
    setIsChecked(true);
    // Hidden fields have no entry in `problems`, so they cannot block saving.
    if (!Object.values(problems).some(Boolean)) await save(form);
  };
  // Active only while a replaced file waits to be saved. Declining the question lets the form
  // close and drops the file. Accepting it keeps the form open and starts a save, which closes the
  // form itself on success; if a field is invalid, the form stays with its errors showing.
  useBackGuard(async () => {
    if (!(await showMessage(texts.fileIsUpdate))) return true;
    void submit();
    return false;
  }, file.pending !== null);
  useUnloadQuestion(file.pending !== null);
  useApplyWhenClosed();

  // The props shared by the text fields; `name` selects both the value and its error.
  const field = (name: 'label' | 'url' | 'interval') => ({
    value: form[name],
    error: isChecked ? problems[name] : undefined,
    // Builds on the latest state rather than the rendered `form`, so changes in quick succession
    // do not undo each other.
    onChanged: (value: string) => setForm((now) => ({ ...now, [name]: value })),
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

/**
 * Follows the order in the document and skips switches, as they match neither selector. With
 * nothing focused, `findIndex` gives -1 and the first field gets the focus; after the last field
 * the index is past the end and nothing happens.
 */
function focusNextField(form: HTMLElement) {
  const fields = [...form.querySelectorAll<HTMLElement>('input[type=text], textarea')];
  fields[fields.findIndex((field) => field.matches(':focus')) + 1]?.focus();
}

/** The close button runs the back guard before closing the form, like the device's back button. */
function Bar() {
  const texts = useAppLocalizations();
  const { type, leave } = useSheet();
  // As a page, the form keeps the app bar's default leading element. Otherwise that is removed and
  // a close button is put on the other side.
  if (type === 'page') return <AppBar isCentered title={texts.edit} />;
  const close = <IconButton icon={closeIcon} label={texts.close} onPressed={leave} />;
  return <AppBar isCentered title={texts.edit} leading={null} actions={close} />;
}

function FileRow({ file }: { file: ReturnType<typeof useProfileFile> }) {
  const texts = useAppLocalizations();
  // Without file details there is no row, and so no way to edit or upload either.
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

/** Returns the validation error of each visible field. */
function problemsOf({ label, url, autoUpdate, interval }: Form, profile: Profile, texts: AppLocalizations) {
  // Each check yields a message or false. The empty case is tested first, so that an empty field
  // gets its own message and not the one for invalid input.
  const problem = {
    label: label === '' && texts.profileNameNullValidationDesc,
    url:
      (url === '' && texts.profileUrlNullValidationDesc) ||
      (!isUrl(url) && texts.profileUrlInvalidValidationDesc),
    interval:
      (interval === '' && texts.profileAutoUpdateIntervalNullValidationDesc) ||
      (durationOf(interval) === null && texts.profileAutoUpdateIntervalInvalidValidationDesc),
  };
  // Drops the errors of fields that are not shown. The stored `profile.url` decides this, not the
  // typed one, so clearing the URL field of a URL profile is still an error. `|| undefined` turns
  // false and empty strings into "no error".
  return {
    label: problem.label || undefined,
    url: (profile.url && problem.url) || undefined,
    interval: (profile.url && autoUpdate && problem.interval) || undefined,
  };
}

/** Converts minutes to microseconds. Returns null unless `interval` is a non-negative integer. */
function durationOf(interval: string): number | null {
  // "15" gives 900,000,000, while "1.5", "-1" and an empty text give NaN and so null. Spaces
  // around the digits are accepted. The safe-integer check also rejects values too large to be
  // exact, from 150,119,988 minutes on.
  const duration = /^\s*\d+\s*$/.test(interval) ? Number(interval) * minute : NaN;
  return Number.isSafeInteger(duration) ? duration : null;
}

/** Returns a function that saves the form and closes it on success. */
function useSave(profile: Profile, file: Uint8Array | null) {
  const texts = useAppLocalizations();
  const { close } = useSheet();
  const action = useAtomValue(profileFileActionProvider);
  // A ref rather than state, because it has to be visible to a second tap that comes before the
  // next render.
  const isSaving = useRef(false);
  const store = async ({ label, url, autoUpdate, interval }: Form) => {
    // The next auto-update would overwrite the file that the user just edited or uploaded.
    const endsUpdates = file && url && autoUpdate && (await showMessage(texts.profileHasUpdate));
    // Agreeing to the question stores the profile with auto-update off; declining keeps it on and
    // still saves the file. The interval is not checked while auto-update is off, so text that
    // cannot be converted falls back to the stored duration.
    const fields = {
      label,
      url,
      autoUpdate: autoUpdate && !endsUpdates,
      autoUpdateDuration: durationOf(interval) ?? profile.autoUpdateDuration,
    };
    // If the action does not report success, the form stays open with its contents.
    if (await action.save(profile.id, fields, file)) close();
  };
  // A call during a running save returns at once without saving. The flag is set before the first
  // `await`, so two quick taps cannot both get past the check, and it stays set while the question
  // in `store` is open.
  return async (form: Form) => {
    if (isSaving.current) return;
    isSaving.current = true;
    await store(form);
    isSaving.current = false;
  };
}
