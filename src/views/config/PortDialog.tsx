/** Dialog for the five listening ports, which must not conflict. */
import expandIcon from '@material-design-icons/svg/filled/expand_more.svg?raw';
import { useAtom } from 'jotai';
import { useState } from 'react';
import { useAppLocalizations, type AppLocalizations } from '../../l10n/localizations.ts';
import { PatchBraskConfig } from '../../models/core-settings.ts';
import { showMessage } from '../../navigation/messages.ts';
import { patchBraskConfigProvider } from '../../providers/settings.ts';
import { Button, IconButton } from '../../widgets/control/Button.tsx';
import { TextField } from '../../widgets/control/TextField.tsx';
import { CommonDialog } from '../../widgets/dialog/CommonDialog.tsx';
import { useClose } from '../../widgets/dialog/InputDialog.tsx';
import css from './PortDialog.module.css';

/** The ports in the collapsible section. 0 disables them. */
const extraNames = ['port', 'socksPort', 'redirPort', 'tproxyPort'] as const;
/**
 * The order matters only for display; mixedPort is kept apart because it is always visible and may
 * not be 0.
 */
const names = ['mixedPort', ...extraNames] as const;
type PortName = (typeof names)[number];
/**
 * Ports stay as typed text until they are submitted, so a half-typed or invalid value can remain
 * in its field.
 */
type Texts = Readonly<Record<PortName, string>>;

/**
 * Object.fromEntries loses the key names, hence the cast. It holds because names contains exactly
 * the members of PortName.
 */
const forEachPort = <T,>(make: (name: PortName) => T) =>
  Object.fromEntries(names.map((name) => [name, make(name)])) as Record<PortName, T>;

/**
 * Edits live in local state, filled once from the settings when the dialog opens. Only submit and
 * reset write to the provider, and both close the dialog afterwards.
 */
export function PortDialog() {
  const texts = useAppLocalizations();
  const close = useClose();
  const [settings, set] = useAtom(patchBraskConfigProvider);
  const [ports, setPorts] = useState<Texts>(() => forEachPort((name) => String(settings[name])));
  const [touched, setTouched] = useState<ReadonlySet<PortName>>(new Set());
  const [isExpanded, setExpanded] = useState(false);
  // Checked again for all ports on each render, since changing one can cause or clear a conflict
  // in another. Whether a problem is displayed depends on touched.
  const problems = forEachPort((name) => portProblem(name, ports, texts));

  const submit = () => {
    const invalid = names.filter((name) => problems[name]);
    if (invalid.length > 0) {
      // A failed submit reveals the errors of untouched fields as well, and opens the extra
      // section if one of them is there; collapsed, it is inert and the field could not be
      // reached.
      setTouched(new Set(names));
      if (invalid.some((name) => name !== 'mixedPort')) setExpanded(true);
      return;
    }
    // The text was validated above, so Number cannot give NaN: " 1024 " becomes 1024. Spreading
    // the current value keeps the settings that are not ports.
    set((now) => ({ ...now, ...forEachPort((name) => Number(ports[name])) }));
    close();
  };
  // Ignores what was typed, valid or not, and restores the defaults of the ports alone.
  const reset = async () => {
    if (!(await showMessage(texts.resetTip))) return;
    const defaults = PatchBraskConfig();
    set((now) => ({ ...now, ...forEachPort((name) => defaults[name]) }));
    close();
  };

  const fieldOf = (name: PortName) => (
    <TextField
      key={name}
      label={texts[name]}
      value={ports[name]}
      error={touched.has(name) ? problems[name] : undefined}
      onChanged={(text) => {
        setPorts({ ...ports, [name]: text });
        setTouched(new Set([...touched, name]));
      }}
      onSubmitted={submit}
    />
  );
  return (
    <CommonDialog
      title={texts.port}
      actions={
        <>
          <span className={css.more}>
            <IconButton
              icon={expandIcon}
              label={texts.more}
              type="tonal"
              aria-expanded={isExpanded}
              onPressed={() => setExpanded(!isExpanded)}
            />
          </span>
          <Button onPressed={() => void reset()}>{texts.reset}</Button>
          <Button onPressed={submit}>{texts.submit}</Button>
        </>
      }
    >
      <div className={css.first}>{fieldOf('mixedPort')}</div>
      <div className={css.extra} data-expanded={isExpanded || undefined} inert={!isExpanded}>
        <div className={css.fields}>{extraNames.map(fieldOf)}</div>
      </div>
    </CommonDialog>
  );
}

/**
 * Stricter than Number, which would also take "0x1f90", "1e4" or "80.5". A sign and surrounding
 * spaces are allowed.
 */
const isInteger = (text: string) => /^\s*[+-]?\d+\s*$/.test(text);

function portProblem(name: PortName, ports: Texts, texts: AppLocalizations): string | undefined {
  const text = ports[name];
  if (text === '') return texts.emptyTip(texts[name]);
  if (!isInteger(text)) return texts.numberTip(texts[name]);
  const port = Number(text);
  // Returns before the conflict check, so several extra ports may be 0 together. For mixedPort, 0
  // falls through to the range error.
  if (port === 0 && name !== 'mixedPort') return undefined;
  if (port < 1024 || port > 49151) return texts.portTip(texts[name]);
  // Compares numbers, not text, so "08080" conflicts with "8080". Both fields involved get the
  // message. Others that are not integers are skipped.
  const isTaken = names.some(
    (other) => other !== name && isInteger(ports[other]) && Number(ports[other]) === port,
  );
  return isTaken ? texts.portConflictTip : undefined;
}
