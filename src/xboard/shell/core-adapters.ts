/** The shell's view of the app core: connection, mode, takeover, speed and exit address. */
import { atom } from 'jotai';
import { setupActionProvider } from '../../actions/setup-action.ts';
import { derived } from '../../common/atoms.ts';
import { trafficsProvider } from '../../providers/activity.ts';
import { NetworkDetection, networkDetectionProvider } from '../../providers/network-detection.ts';
import {
  initProvider,
  isListeningProvider,
  isStartProvider,
  suspendProvider,
} from '../../providers/running.ts';
import { networkSettingProvider, patchBraskConfigProvider } from '../../providers/settings.ts';
import { bootstrapReadyProvider } from '../state.ts';

/** `suspended`: started, but paused on an excluded Wi-Fi network. */
export type XbConnState = 'booting' | 'disconnected' | 'connecting' | 'connected' | 'suspended';

export const XbConnectAdapter = {
  /** A started proxy comes first, so that a VPN that outlived the last page shows at once and can be stopped. */
  state: derived((get): XbConnState => {
    if (!get(isStartProvider))
      return get(bootstrapReadyProvider) && get(initProvider) ? 'disconnected' : 'booting';
    if (get(isListeningProvider)) return 'connected';
    return get(suspendProvider) ? 'suspended' : 'connecting';
  }),
  /** Stopping also cancels a start in flight. A start that fails shows its reason and ends stopped. */
  setStarted: atom(null, (get, _set, isWanted: boolean) => get(setupActionProvider).updateStatus(isWanted)),
};

export type XbMode = 'smart' | 'global';

export const XbModeAdapter = {
  mode: atom(
    (get): XbMode => (get(patchBraskConfigProvider).mode === 'global' ? 'global' : 'smart'),
    (get, _set, mode: XbMode) => get(setupActionProvider).changeMode(mode === 'global' ? 'global' : 'rule'),
  ),
  /** The shell cannot show direct mode, which the base app or a restored backup may have left behind. */
  isDirect: atom((get) => get(patchBraskConfigProvider).mode === 'direct'),
};

export const XbTakeoverAdapter = {
  systemProxy: atom(
    (get) => get(networkSettingProvider).systemProxy,
    (_get, set, systemProxy: boolean) =>
      set(networkSettingProvider, (setting) => ({ ...setting, systemProxy })),
  ),
  tun: atom(
    (get) => get(patchBraskConfigProvider).tun.enable,
    (_get, set, enable: boolean) =>
      set(patchBraskConfigProvider, (patch) => ({ ...patch, tun: { ...patch.tun, enable } })),
  ),
};

export const XbTrafficAdapter = {
  /** In bytes per second. */
  currentSpeed: derived((get) => {
    const { down = 0, up = 0 } = get(trafficsProvider).list.at(-1) ?? {};
    return { down, up };
  }),
};

export const XbNetworkAdapter = {
  ipStatus: networkDetectionProvider,
  recheck: atom(null, (_get, set) => {
    set(NetworkDetection.reset);
    set(NetworkDetection.startCheck);
  }),
};
