/** The URL, account and password of the WebDAV server. */
import accountIcon from '@material-design-icons/svg/filled/account_circle.svg?raw';
import addressIcon from '@material-design-icons/svg/filled/link.svg?raw';
import passwordIcon from '@material-design-icons/svg/filled/password.svg?raw';
import showIcon from '@material-design-icons/svg/filled/visibility.svg?raw';
import hideIcon from '@material-design-icons/svg/filled/visibility_off.svg?raw';
import { useSetAtom } from 'jotai';
import { useState, type ReactNode } from 'react';
import { isUrl } from '../../common/http/url.ts';
import { useAppLocalizations } from '../../l10n/localizations.ts';
import { DAVProps } from '../../models/settings.ts';
import { davSettingProvider } from '../../providers/settings.ts';
import { Button, IconButton } from '../../widgets/control/Button.tsx';
import { TextField } from '../../widgets/control/TextField.tsx';
import { CommonDialog } from '../../widgets/dialog/CommonDialog.tsx';
import { useClose } from '../../widgets/dialog/InputDialog.tsx';
import { Icon } from '../../widgets/Icon.tsx';
import css from './WebDAVFormDialog.module.css';

/** Adds a server if `server` is null. */
export function WebDAVFormDialog({ server }: { server: DAVProps | null }) {
  const texts = useAppLocalizations();
  const close = useClose();
  // Write access only. The dialog works on its own copy and does not follow the setting while it
  // is open.
  const store = useSetAtom(davSettingProvider);
  // Read on the first render only, so a later change of `server` does not overwrite what the user
  // has typed.
  const [props, setProps] = useState(server ?? DAVProps({ uri: '', user: '' }));
  // Set by the first failed save. Until then no errors are shown, so a new form does not open full
  // of them.
  const [isChecked, setChecked] = useState(false);
  const [isPasswordShown, setPasswordShown] = useState(false);

  // Computed on each render from the current input, so after a failed save a message disappears as
  // soon as its field is valid. `undefined` means valid.
  const errors = {
    uri: isUrl(props.uri) ? undefined : texts.addressTip,
    user: props.user ? undefined : texts.emptyTip(texts.account),
    password: props.password ? undefined : texts.emptyTip(texts.password),
  };
  // Shared by save and delete: `null` removes the stored server. Closing without a value is
  // enough, since the result is already in the store.
  const finish = (result: DAVProps | null) => {
    store(result);
    close();
  };
  // With any error the dialog stays open and nothing is stored; the messages are merely revealed.
  // Otherwise the whole copy is written at once.
  const save = () => (Object.values(errors).some(Boolean) ? setChecked(true) : finish(props));
  // Binds one text field to the property of the same name, so `name` has to exist in both `props`
  // and `errors`. Submitting from any field runs the same check as the save button.
  const fieldOf = (name: keyof typeof errors) => ({
    value: props[name],
    error: isChecked ? errors[name] : undefined,
    onChanged: (text: string) => setProps({ ...props, [name]: text }),
    onSubmitted: save,
  });
  // Delete is offered only for an existing server. The address help gives way to the error, so the
  // two are never shown together. The password button keeps its label and reports its state
  // through `aria-pressed`.
  return (
    <CommonDialog
      title={texts.webDAVConfiguration}
      actions={
        <>
          {server && <Button onPressed={() => finish(null)}>{texts.delete}</Button>}
          <Button onPressed={save}>{texts.save}</Button>
        </>
      }
    >
      <div className={css.form}>
        <Row icon={addressIcon}>
          <TextField {...fieldOf('uri')} label={texts.address} type="url" maxLines={10} isAutofocused />
          {!(isChecked && errors.uri) && <p className={css.help}>{texts.addressHelp}</p>}
        </Row>
        <Row icon={accountIcon}>
          <TextField {...fieldOf('user')} label={texts.account} autoComplete="off" />
        </Row>
        <Row icon={passwordIcon}>
          <TextField
            {...fieldOf('password')}
            label={texts.password}
            type={isPasswordShown ? 'text' : 'password'}
            autoComplete="off"
            suffix={
              <IconButton
                icon={isPasswordShown ? hideIcon : showIcon}
                label={texts.password}
                aria-pressed={isPasswordShown}
                onPressed={() => setPasswordShown(!isPasswordShown)}
              />
            }
          />
        </Row>
      </div>
    </CommonDialog>
  );
}

/**
 * Puts the icon beside the field, and the help text under the address stays in the same column as
 * its input.
 */
function Row({ icon, children }: { icon: string; children: ReactNode }) {
  return (
    <div className={css.row}>
      <span className={css.icon}>
        <Icon svg={icon} />
      </span>
      <div className={css.field}>{children}</div>
    </div>
  );
}
