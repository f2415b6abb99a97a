/** What the phone's VPN service and the core are told of the settings, and what the last set-up told them. */
import { atomFamily } from 'jotai-family';
import { derived, holder } from '../common/atoms.ts';
import { appLocalizationsProvider } from '../l10n/localizations.ts';
import { SetupParams, UpdateParams } from '../models/core-protocol.ts';
import { withRouteMode, type TunStack } from '../models/core-settings.ts';
import type { VpnProps } from '../models/settings.ts';
import { SharedState, VpnOptions } from '../models/shared-state.ts';
import { currentProfileProvider, profileProvider } from './current-profile.ts';
import {
  appSettingProvider,
  currentProfileIdProvider,
  networkSettingProvider,
  patchBraskConfigProvider,
  vpnSettingProvider,
} from './settings.ts';

/** The picks and the test address that a set-up of the core takes. */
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

/** The settings that only a restart of the VPN puts into effect. */
export interface VpnState {
  stack: TunStack;
  vpnProps: VpnProps;
}
export const vpnStateProvider = derived((get): VpnState => ({
  stack: get(patchBraskConfigProvider).tun.stack,
  vpnProps: get(vpnSettingProvider),
}));

/** The settings that a running core takes over at once. */
export const updateParamsProvider = derived((get) => {
  const patch = get(patchBraskConfigProvider);
  return UpdateParams({ ...patch, tun: withRouteMode(patch.tun, get(networkSettingProvider).routeMode) });
});

/** The VPN settings at the time of the last set-up. */
export const lastVpnStateProvider = holder<VpnState | null>(null);
/** Of the configuration that the core was sent last, also when it refused it. */
export const lastFingerprintProvider = holder<string | null>(null);
/** The profile whose configuration the core accepted last. */
export const profileInForceProvider = holder<bigint | null>(null);
/** The mixed port that the core accepted last. */
export const portInForceProvider = holder<number | null>(null);
