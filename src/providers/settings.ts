/** The saved settings: one atom per group, and the document they form together. */
import { derived, holder, type Access, type Holder } from '../common/atoms.ts';
import { PatchBraskConfig } from '../models/core-settings.ts';
import {
  AppSettingProps,
  Config,
  defaultTheme,
  NetworkProps,
  ProxiesStyleProps,
  VpnProps,
  WindowProps,
  type DAVProps,
  type HotKeyAction,
} from '../models/settings.ts';

/**
 * Each atom holds its default until `applyConfig` replaces it.
 */
export const appSettingProvider = holder(AppSettingProps());
/**
 * Not exported, so other modules reach it only through the whole document, by `configProvider` and
 * `applyConfig`.
 */
const windowSettingProvider = holder(WindowProps());
export const vpnSettingProvider = holder(VpnProps());
export const networkSettingProvider = holder(NetworkProps());
export const themeSettingProvider = holder(defaultTheme);
/**
 * Null while no profile is selected.
 */
export const currentProfileIdProvider = holder<bigint | null>(null);
export const davSettingProvider = holder<DAVProps | null>(null);
export const overrideDnsProvider = holder<boolean>(false);
const hotKeyActionsProvider = holder<readonly HotKeyAction[]>([]);
export const proxiesStyleSettingProvider = holder(ProxiesStyleProps());
export const patchBraskConfigProvider = holder(PatchBraskConfig());
/** Names of the Wi-Fi networks on which the proxy pauses. */
export const excludeSSIDsProvider = holder<readonly string[]>([]);

/**
 * `$kind` is left out because it is not a setting and has no atom.
 */
type Parts = Omit<Config, '$kind'>;

/**
 * Ties each field of the document to its atom. The mapped type makes a field without an entry, or
 * with an atom of another value type, a compile error, so a new setting cannot be left out of
 * saving unnoticed.
 */
const parts: { readonly [P in keyof Parts]: Holder<Parts[P]> } = {
  currentProfileId: currentProfileIdProvider,
  overrideDns: overrideDnsProvider,
  hotKeyActions: hotKeyActionsProvider,
  appSettingProps: appSettingProvider,
  davProps: davSettingProvider,
  networkProps: networkSettingProvider,
  vpnProps: vpnSettingProvider,
  themeProps: themeSettingProvider,
  proxiesStyleProps: proxiesStyleSettingProvider,
  windowProps: windowSettingProvider,
  patchBraskConfig: patchBraskConfigProvider,
  excludeSSIDs: excludeSSIDsProvider,
};
/**
 * Drives both reading and writing, so the two cover the same fields.
 */
const names = Object.keys(parts) as (keyof Parts)[];

/** The settings document as it is saved. */
export const configProvider = derived((get): Config =>
  Config(Object.fromEntries(names.map((name) => [name, get(parts[name] as Holder<unknown>)]))),
);

/** Applies a settings document, at start-up or from a backup. */
export function applyConfig({ set }: Access, config: Config): void {
  // Replaces each value whole instead of merging it with the current one. The cast is needed
  // because the compiler cannot link the type of the atom to that of `config[name]` inside a loop.
  for (const name of names) set(parts[name] as Holder<unknown>, config[name]);
}
