/** The settings sent to the VPN service and the core, and what the last set-up sent. */
import { atomFamily } from 'jotai-family';
import { derived, holder } from '../common/atoms.ts';
import { appLocalizationsProvider } from '../l10n/localizations.ts';
import { SetupParams, UpdateParams } from '../models/core-protocol.ts';
import { withRouteMode, type PatchBraskConfig, type TunStack } from '../models/core-settings.ts';
import type { VpnProps } from '../models/settings.ts';
import { SharedState, VpnOptions } from '../models/shared-state.ts';
import { currentProfileProvider, profileProvider } from './current-profile.ts';
import { isListeningProvider } from './running.ts';
import {
  appSettingProvider,
  currentProfileIdProvider,
  networkSettingProvider,
  patchBraskConfigProvider,
  vpnSettingProvider,
} from './settings.ts';

/** The selections and test URL for a set-up of the core. */
export const setupParamsProvider = atomFamily((profileId: bigint | null) =>
  derived((get) =>
    SetupParams({
      selectedMap: get(profileProvider(profileId))?.selectedMap ?? new Map<string, string>(),
      testUrl: get(appSettingProvider).testUrl,
    }),
  ),
);

const vpnOptionsProvider = derived((get) => {
  const { enable, ipv6, dnsHijacking, accessControlProps, allowBypass, systemProxy } =
    get(vpnSettingProvider);
  const { mixedPort, tun } = get(patchBraskConfigProvider);
  return VpnOptions({
    enable,
    port: mixedPort,
    ipv6,
    dnsHijacking,
    accessControlProps,
    allowBypass,
    systemProxy,
    bypassDomain: get(networkSettingProvider).bypassDomain,
    stack: tun.stack,
    routeAddress: [],
  });
});

export const sharedStateProvider = derived((get) => {
  const texts = get(appLocalizationsProvider);
  const { onlyStatisticsProxy, crashlytics } = get(appSettingProvider);
  return SharedState({
    setupParams: get(setupParamsProvider(get(currentProfileIdProvider))),
    vpnOptions: get(vpnOptionsProvider),
    stopTip: texts.stopVpn,
    startTip: texts.startVpn,
    currentProfileName: get(currentProfileProvider)?.label ?? '',
    stopText: texts.stop,
    onlyStatisticsProxy,
    crashlytics,
  });
});

/** The settings that take effect only after a VPN restart. */
export interface VpnState {
  stack: TunStack;
  vpnProps: VpnProps;
}
export const vpnStateProvider = derived((get): VpnState => ({
  stack: get(patchBraskConfigProvider).tun.stack,
  vpnProps: get(vpnSettingProvider),
}));

/** The settings that a running core applies immediately. */
export const updateParamsProvider = derived((get) => {
  const patch = get(patchBraskConfigProvider);
  // The VPN service owns the tunnel, never the core.
  const tun = { ...patch.tun, enable: false };
  return UpdateParams({ ...patch, tun: withRouteMode(tun, get(networkSettingProvider).routeMode) });
});

/** The VPN settings at the time of the last set-up. */
export const lastVpnStateProvider = holder<VpnState | null>(null);
/** The fingerprint of the last configuration sent to the core, even if the core rejected it. */
export const lastFingerprintProvider = holder<string | null>(null);
/** The profile whose configuration the core accepted last. */
export const activeProfileIdProvider = holder<bigint | null>(null);
/** The profile whose set-up failed, until the next one succeeds. */
export const failedProfileProvider = holder<bigint | null>(null);
/** The settings that the core accepted last. */
export const activeSettingsProvider = holder<PatchBraskConfig | null>(null);

/** The port where the core accepts requests, which follows a changed setting only once the core has; null without one. */
export const listeningPortProvider = derived((get) => {
  // After a reload, a running core has the settings as they were saved.
  const { mixedPort } = get(activeSettingsProvider) ?? get(patchBraskConfigProvider);
  return get(isListeningProvider) ? mixedPort : null;
});

/** False when the core can only list the proxies of another profile: the current one is gone, or was never accepted. */
export const hasOwnProxiesProvider = derived((get) => {
  const id = get(currentProfileProvider)?.id;
  return id !== undefined && (id === get(activeProfileIdProvider) || id !== get(failedProfileProvider));
});
