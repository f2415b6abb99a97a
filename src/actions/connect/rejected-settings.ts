/** Reverts the settings that the core rejected, so that the screen shows the active ones. */
import { equal } from '../../../values/equal.ts';
import type { Access } from '../../common/atoms.ts';
import { UpdateParams } from '../../models/core-protocol.ts';
import type { PatchBraskConfig } from '../../models/core-settings.ts';
import { patchBraskConfigProvider } from '../../providers/settings.ts';
import { activeSettingsProvider } from '../../providers/setup-input.ts';

type Name = keyof PatchBraskConfig;

const ports = ['mixedPort', 'port', 'socksPort', 'redirPort', 'tproxyPort'] as const;

/** The settings that a running core applies without a set-up. */
export function liveSettings(settings: PatchBraskConfig): Partial<PatchBraskConfig> {
  const { $kind: _kind, ...live } = UpdateParams(settings);
  return live;
}

/** A set-up usually fails because of the profile, so only ports that the error names are reverted. True if any was. */
export function revertRejectedPorts(access: Access, sent: PatchBraskConfig, problem: string): boolean {
  const named = ports.filter((name) => new RegExp(`\\b${sent[name]}\\b`).test(problem) && sent[name] > 0);
  const rejected = changed(access, sent, named);
  revert(access, sent, rejected);
  return rejected.length > 0;
}

/** Settings that open a socket are the likely cause and go first, one by one. Each revert sends the rest again. */
export function revertRejectedUpdate(access: Access, sent: PatchBraskConfig): void {
  const [likely] = changed(access, sent, ['externalController', 'mixedPort', 'allowLan']);
  revert(access, sent, likely ? [likely] : changed(access, sent, Object.keys(liveSettings(sent)) as Name[]));
}

function changed({ get }: Access, sent: PatchBraskConfig, names: readonly Name[]): Name[] {
  const active = get(activeSettingsProvider);
  return names.filter((name) => active && !equal(sent[name], active[name]));
}

/** A setting that the user has changed again in the meantime is kept. */
function revert({ get, set }: Access, sent: PatchBraskConfig, names: readonly Name[]): void {
  const [active, shown] = [get(activeSettingsProvider), get(patchBraskConfigProvider)];
  if (!active) return;
  const entries = names.filter((name) => equal(shown[name], sent[name])).map((name) => [name, active[name]]);
  set(patchBraskConfigProvider, { ...shown, ...Object.fromEntries(entries) });
}
